type Step<T> = (stored: IDBObjectStore) => IDBRequest<T>

/** Some browsers never answer after their first start, and do so when they are asked again. In milliseconds. */
const patience = 3000

/** A place on the device for what is too large for the browser's small store; gives a way to use it. */
export function largeStore(name: string, table: string) {
  let database: Promise<IDBDatabase> | undefined
  const open = () =>
    (database ??= new Promise((done, failed) => {
      const request = indexedDB.open(name, 1)
      request.onupgradeneeded = () => void request.result.createObjectStore(table)
      request.onsuccess = () => done(request.result)
      request.onerror = () => failed(request.error)
      setTimeout(() => failed(new Error('The browser doesn’t answer')), patience)
    }))

  async function attempt<T>(mode: IDBTransactionMode, step: Step<T>): Promise<T> {
    const transaction = (await open()).transaction(table, mode)
    const request = step(transaction.objectStore(table))
    return new Promise((done, failed) => {
      transaction.oncomplete = () => done(request.result)
      transaction.onabort = transaction.onerror = () => failed(transaction.error)
    })
  }
  return <T>(mode: IDBTransactionMode, step: Step<T>): Promise<T> =>
    attempt(mode, step).catch(() => {
      // Phones cut a page off from it that was in the background.
      database = undefined
      return attempt(mode, step)
    })
}
