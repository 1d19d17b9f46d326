type StoreRequest<T> = (stored: IDBObjectStore) => IDBRequest<T>

/**
 * After this time, opening the database is tried once more. Some browsers never respond to the first attempt after
 * their start.
 */
const openTimeoutMs = 3000

/**
 * Opens an IndexedDB table, for data that is too large for localStorage. Returns a function that runs one request on
 * it.
 */
export function openIndexedDbTable(name: string, table: string) {
  let database: Promise<IDBDatabase> | undefined
  const open = () =>
    (database ??= new Promise((done, failed) => {
      const request = indexedDB.open(name, 1)
      request.onupgradeneeded = () => void request.result.createObjectStore(table)
      request.onsuccess = () => done(request.result)
      request.onerror = () => failed(request.error)
      setTimeout(() => failed(new Error('The browser doesn’t answer')), openTimeoutMs)
    }))

  async function attempt<T>(mode: IDBTransactionMode, step: StoreRequest<T>): Promise<T> {
    const transaction = (await open()).transaction(table, mode)
    const request = step(transaction.objectStore(table))
    return new Promise((done, failed) => {
      transaction.oncomplete = () => done(request.result)
      transaction.onabort = transaction.onerror = () => failed(transaction.error)
    })
  }
  return <T>(mode: IDBTransactionMode, step: StoreRequest<T>): Promise<T> =>
    attempt(mode, step).catch(() => {
      // Phones close the connection of a page in the background, so open a new one.
      database = undefined
      return attempt(mode, step)
    })
}
