import { Turns } from "../../../../protocol/turns";
import { ResultDatabase } from "../../../app/results/result-database";
import { uuid } from "../../../base";

/** Parts of the browser's storage, each with files of its own. TypeScript doesn't know them yet. */
interface StorageBuckets {
  open(name: string): Promise<{ indexedDB: IDBFactory }>;
  keys(): Promise<string[]>;
  delete(name: string): Promise<void>;
}

const { storageBuckets: buckets } = navigator as Navigator & { storageBuckets: StorageBuckets };
const prefix = "unsaved-";
const store = "texts";

const openDatabase = (name: string, factory?: IDBFactory) => {
  const makeStore = (database: IDBDatabase) =>
    void database.createObjectStore(store, { keyPath: "id" });
  return ResultDatabase.open(name, 1, makeStore, "strict", factory);
};

/**
 * Places on disk for one text each. The browser's databases keep what was deleted or replaced in them for
 * months, so a place goes as a whole: a password that was typed into a text must not outlive it.
 */
export const textPlaces = {
  newName: () => prefix + uuid(),

  write: (name: string, text: object) => turns.take(() => write(name, text)),

  delete: (name: string) => turns.take(() => buckets.delete(name)),

  /** All texts by their places. */
  async readAll<Text extends object>(): Promise<Map<string, Text>> {
    const texts = new Map<string, Text>();
    for (const name of await buckets.keys()) {
      if (!name.startsWith(prefix)) continue;
      const [text] = await inPlace(name, (database) => database.getAll<Text>(store));
      if (text) texts.set(name, text);
    }
    return texts;
  },
};

/** A text that is given up while it is being written must not come back. */
const turns = new Turns();

const write = (name: string, text: object) =>
  inPlace(name, (database) => database.put(store, text));

async function inPlace<T>(name: string, work: (database: ResultDatabase) => Promise<T>) {
  const { indexedDB } = await buckets.open(name);
  const database = await openDatabase("text", indexedDB);
  try {
    return await work(database);
  } finally {
    database.close();
  }
}
