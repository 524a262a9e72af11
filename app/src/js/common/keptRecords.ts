/**
 * What cost money or work and must outlive a crash. Preferences reach the disk when the browser finds time, at times
 * minutes later; a record is there as soon as its writing has ended.
 */

const STORE = 'records';

const answerOf = <T>(request: IDBRequest<T>): Promise<T> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error!);
  });

let opened: Promise<IDBDatabase> | undefined;

function database(): Promise<IDBDatabase> {
  const request = indexedDB.open('zemro-kept', 1);
  request.onupgradeneeded = () => void request.result.createObjectStore(STORE);
  return answerOf(request);
}

async function records(mode: IDBTransactionMode): Promise<IDBObjectStore> {
  opened ??= database();
  try {
    return (await opened).transaction(STORE, mode, { durability: 'strict' }).objectStore(STORE);
  } catch (error) {
    // A disk that was full may have room the next time.
    opened = undefined;
    throw error;
  }
}

export const readRecord = async (key: string): Promise<unknown> => answerOf((await records('readonly')).get(key) as IDBRequest<unknown>);

export const recordNames = async (): Promise<string[]> => (await answerOf((await records('readonly')).getAllKeys())) as string[];

/** Without a record, the one before is forgotten. */
export async function keepRecord(key: string, record?: object): Promise<void> {
  const store = await records('readwrite');
  if (record) store.put(record, key);
  else store.delete(key);
  const { transaction } = store;
  await new Promise<void>((resolve, reject) => {
    transaction.oncomplete = () => resolve();
    transaction.onabort = () => reject(transaction.error!);
  });
}
