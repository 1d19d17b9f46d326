let database: Promise<IDBDatabase> | undefined

function open(): Promise<IDBDatabase> {
  return (database ??= new Promise((done, failed) => {
    const request = indexedDB.open('largeTexts', 1)
    request.onupgradeneeded = () => void request.result.createObjectStore('texts')
    request.onsuccess = () => done(request.result)
    request.onerror = () => failed(request.error)
  }))
}

/**
 * Answers that a start needs not wait for. The browser reads its small store as a whole before it gives the first
 * word of it, and a directory of thousands of people would hold up every morning's first picture.
 */
export const largeTexts = {
  /** null when there is none, or none that can be read. */
  async get(key: string): Promise<string | null> {
    try {
      const request = (await open()).transaction('texts').objectStore('texts').get(key)
      return await new Promise((done, failed) => {
        request.onsuccess = () => done((request.result as string | undefined) ?? null)
        request.onerror = () => failed(request.error)
      })
    } catch {
      return null
    }
  },
  /** The server can give it again: nobody needs to know whether there was room. */
  put: async (key: string, text: string) =>
    void (await open().then(
      opened => opened.transaction('texts', 'readwrite').objectStore('texts').put(text, key),
      () => undefined,
    )),
}
