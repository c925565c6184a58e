import { errorText, ui, uuid } from "../../base";
import { ResultDatabase } from "./result-database";

/** The stores of the result database, each for the results of one kind of page. */
export enum ResultStoreName {
  /** Notebooks and scripts. */
  Document = "documentResultData",
  /** Shell consoles. */
  Shell = "shellModuleResultData",
  Unused = "unused",
}

/** The flags that editing a result needs to know of its columns. */
export interface ColumnFlags {
  inPK?: boolean;
  default?: unknown;
  nullable?: boolean;
  autoIncrement?: boolean;
}

/** A packet or page of rows. Several records may belong to one result. */
export interface StoredResultRecord {
  tabId: string;
  resultId: string;
  rows: object[];
  columns: ColumnFlags[];
  /** The writers keep more with it: status, paging, the statement. */
  [name: string]: unknown;
}

const namePrefix = "vyr:";
const stores = [ResultStoreName.Document, ResultStoreName.Shell];

/**
 * Keeps the rows of all results in the browser's storage rather than in memory, for as long as the
 * page lives. Every page has a database of its own and deletes those of pages that did not end well.
 */
// biome-ignore lint/complexity/noStaticOnlyClass: one store for the whole page, named like its file.
export class ApplicationDB {
  static readonly dbName = namePrefix + uuid();
  static readonly dbVersion = 1;

  private static appDB?: ResultDatabase;
  private static initialization?: Promise<void>;
  /** The user knows, and is not told again with every packet of rows. */
  private static isMissing = false;

  /** Settles when the database is open. */
  static get loaded(): Promise<void> {
    // What is in it already stays.
    ApplicationDB.initialization ??= ApplicationDB.initialize(!ApplicationDB.appDB);
    return ApplicationDB.initialization;
  }

  /** Writers add their records here, and read all records of a result through "resultIndex". */
  static get db(): Promise<ResultDatabase> {
    return ApplicationDB.loaded.then(() => ApplicationDB.appDB!);
  }

  static async initialize(clean = true): Promise<void> {
    try {
      if (clean) {
        for (const name of await ResultDatabase.names()) {
          // Another window keeps its database open, and with it its results.
          if (name.startsWith(namePrefix) && name !== ApplicationDB.dbName) {
            ResultDatabase.delete(name);
          }
        }
      }
      const { dbName, dbVersion } = ApplicationDB;
      ApplicationDB.appDB = await ResultDatabase.open(dbName, dbVersion, createStores);
      // The browser does so by itself when the disk is full.
      ApplicationDB.appDB.onClosed(() => {
        ApplicationDB.initialization = undefined;
      });
      ApplicationDB.isMissing = false;
    } catch (error) {
      ApplicationDB.initialization = undefined;
      if (!ApplicationDB.isMissing)
        void ui.showErrorMessage(`IndexedDB Error: ${errorText(error)}`);
      ApplicationDB.isMissing = true;
      throw error;
    }
    if (clean) await Promise.all(stores.map((store) => ApplicationDB.appDB!.clear(store)));
  }

  /** For the end of the page: nothing of the results survives it. */
  static cleanUp(): void {
    ApplicationDB.appDB?.close();
    ResultDatabase.delete(ApplicationDB.dbName);
  }

  static async removeDataByTabId(store: ResultStoreName, tabId: string): Promise<void> {
    await (await ApplicationDB.db).deleteFromIndex(store, "tabIndex", [tabId]);
  }

  static async removeDataByResultIds(store: ResultStoreName, resultIds: string[]): Promise<void> {
    const ids = resultIds.filter((id) => id !== "");
    if (ids.length > 0) await (await ApplicationDB.db).deleteFromIndex(store, "resultIndex", ids);
  }

  /** The rows of the result's first record. */
  static async getRowsForResultId(store: ResultStoreName, resultId: string): Promise<object[]> {
    const db = await ApplicationDB.db;
    const record = await db.getFromIndex<StoredResultRecord>(store, "resultIndex", resultId);
    return record?.rows ?? [];
  }

  static async updateRowsForResultId(
    store: ResultStoreName,
    resultId: string,
    rows: object[],
  ): Promise<void> {
    const db = await ApplicationDB.db;
    await db.updateFromIndex<StoredResultRecord>(store, "resultIndex", resultId, (record) => {
      record.rows = rows;
      return true;
    });
  }

  /** Takes the flags over by position; false when the stored columns are others. */
  static async updateColumnsForResultId(
    store: ResultStoreName,
    { columns, resultId }: { columns: ColumnFlags[]; resultId: string },
  ): Promise<boolean> {
    const db = await ApplicationDB.db;
    return db.updateFromIndex<StoredResultRecord>(store, "resultIndex", resultId, (record) => {
      if (record.columns?.length !== columns.length) return false;
      columns.forEach(({ autoIncrement, default: defaultValue, inPK, nullable }, index) => {
        const flags = { inPK, default: defaultValue, nullable, autoIncrement };
        Object.assign(record.columns[index], flags);
      });
      return true;
    });
  }
}

function createStores(database: IDBDatabase): void {
  for (const name of stores) {
    if (database.objectStoreNames.contains(name)) database.deleteObjectStore(name);
    const store = database.createObjectStore(name, { autoIncrement: true });
    store.createIndex("resultIndex", "resultId");
    store.createIndex("tabIndex", "tabId");
  }
}
