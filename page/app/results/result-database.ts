/** A browser database whose requests are promises. */
export class ResultDatabase {
  private constructor(
    private readonly database: IDBDatabase,
    private readonly durability: IDBTransactionDurability,
  ) {}

  /** `upgrade` creates the stores of a new database. What is "strict" lasts through a power cut. */
  static async open(
    name: string,
    version: number,
    upgrade: (database: IDBDatabase) => void,
    durability: IDBTransactionDurability = "relaxed",
    factory = indexedDB,
  ): Promise<ResultDatabase> {
    const request = factory.open(name, version);
    request.onupgradeneeded = () => upgrade(request.result);
    return new ResultDatabase(await settled(request), durability);
  }

  /** The browser holds the deletion back for as long as the database is open somewhere. */
  static delete(name: string): void {
    indexedDB.deleteDatabase(name);
  }

  static async names(): Promise<string[]> {
    const databases = await indexedDB.databases();
    return databases.flatMap(({ name }) => (name === undefined ? [] : [name]));
  }

  async add(storeName: string, record: object): Promise<void> {
    await this.change(storeName, (store) => settled(store.add(record)));
  }

  /** In place of the record with the same key. */
  async put(storeName: string, record: object): Promise<void> {
    await this.change(storeName, (store) => settled(store.put(record)));
  }

  async delete(storeName: string, key: string): Promise<void> {
    await this.change(storeName, (store) => settled(store.delete(key)));
  }

  getAll<T>(storeName: string): Promise<T[]> {
    return settled(this.database.transaction(storeName).objectStore(storeName).getAll());
  }

  /** In the order in which they were stored; with a number, no more of them. */
  getAllFromIndex<T>(
    storeName: string,
    indexName: string,
    key: string,
    most?: number,
  ): Promise<T[]> {
    const store = this.database.transaction(storeName).objectStore(storeName);
    return settled(store.index(indexName).getAll(key, most));
  }

  /** The record that was stored first under the key. */
  getFromIndex<T>(storeName: string, indexName: string, key: string): Promise<T | undefined> {
    const store = this.database.transaction(storeName).objectStore(storeName);
    return settled(store.index(indexName).get(key));
  }

  /** Changes the record that was stored first under the key; `change` tells whether to keep it. */
  async updateFromIndex<T>(
    storeName: string,
    indexName: string,
    key: string,
    change: (record: T) => boolean,
  ): Promise<boolean> {
    let changed = false;
    await this.change(storeName, async (store) => {
      const cursor = await settled(store.index(indexName).openCursor(key));
      changed = cursor !== null && change(cursor.value);
      if (changed) await settled(cursor!.update(cursor!.value));
    });
    return changed;
  }

  async deleteFromIndex(storeName: string, indexName: string, keys: string[]): Promise<void> {
    await this.change(storeName, async (store) => {
      const index = store.index(indexName);
      // Keys alone: the rows need not be read to be deleted.
      const found = await Promise.all(keys.map((key) => settled(index.getAllKeys(key))));
      for (const key of found.flat()) store.delete(key);
    });
  }

  async clear(storeName: string): Promise<void> {
    await this.change(storeName, (store) => settled(store.clear()));
  }

  close(): void {
    this.database.close();
  }

  /** When somebody else has closed it. */
  onClosed(closed: () => void): void {
    this.database.onclose = closed;
  }

  /** Runs one read-write transaction, and resolves when it is complete. */
  private async change(
    storeName: string,
    work: (store: IDBObjectStore) => Promise<unknown>,
  ): Promise<void> {
    const { database, durability } = this;
    const transaction = database.transaction(storeName, "readwrite", { durability });
    const ended = new AbortController();
    const complete = new Promise<void>((resolve, reject) => {
      transaction.oncomplete = () => resolve();
      transaction.onabort = () => reject(transaction.error ?? new Error("Aborted"));
      // When the browser closes the database, its transactions end without a word.
      const onClose = () => reject(new Error("The browser has closed the database"));
      database.addEventListener("close", onClose, { signal: ended.signal });
    });
    const done = work(transaction.objectStore(storeName));
    // When all is undone, for want of room for example, only the transaction knows why.
    done.catch(() => {});
    await complete.finally(() => ended.abort());
    await done;
  }
}

function settled<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}
