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
  let pendingDatabase: Promise<IDBDatabase> | undefined

  async function attempt<T>(mode: IDBTransactionMode, createRequest: StoreRequest<T>): Promise<T> {
    pendingDatabase ??= openDatabase(name, table)
    const database = await pendingDatabase
    const transaction = database.transaction(table, mode)
    const request = createRequest(transaction.objectStore(table))
    return new Promise((resolve, reject) => {
      transaction.oncomplete = () => resolve(request.result)
      transaction.onabort = () => reject(transaction.error)
      transaction.onerror = () => reject(transaction.error)
    })
  }

  return async function runRequest<T>(mode: IDBTransactionMode, createRequest: StoreRequest<T>): Promise<T> {
    try {
      return await attempt(mode, createRequest)
    } catch {
      // Phones close the connection of a page in the background, so open a new one.
      pendingDatabase = undefined
      return attempt(mode, createRequest)
    }
  }
}

/** Opens a database with one table, which is created on first use. */
const openDatabase = (name: string, table: string) =>
  new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(name, 1)
    request.onupgradeneeded = () => void request.result.createObjectStore(table)
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
    setTimeout(() => reject(new Error('The browser doesn’t answer')), openTimeoutMs)
  })
