import { openIndexedDbTable } from '@/device/indexedDbTable.ts'

const use = openIndexedDbTable('largeTexts', 'texts')

/**
 * Timeout in milliseconds, after which the app continues without IndexedDB. Some browsers never open it after their
 * first start.
 */
const timeoutMs = 1000
/** Whether the last request to IndexedDB timed out. If so, the app doesn't wait for the next one. */
let isUnresponsive = false

/**
 * Resolves with undefined if the request fails or takes too long. After a timeout, further requests aren't waited for,
 * until one of them succeeds.
 */
function withTimeout<T>(request: Promise<T>): Promise<T | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const timedOut = new Promise<undefined>(resolve => {
    timer = setTimeout(() => {
      isUnresponsive = true
      resolve(undefined)
    }, timeoutMs)
  })
  const result = request
    .finally(() => clearTimeout(timer))
    .then(found => {
      isUnresponsive = false
      return found
    })
    .catch(() => undefined)
  if (isUnresponsive) return Promise.resolve(undefined)
  return Promise.race([result, timedOut])
}

/**
 * Large responses of the server, stored in IndexedDB. Browsers load the whole localStorage before they return its first
 * entry, so a directory of thousands of users would delay every start of the app.
 */
export const largeTexts = {
  /** Resolves with undefined if there is no text, or if it can't be read. */
  get: (key: string) => withTimeout(use<string | undefined>('readonly', stored => stored.get(key))),
  /** Ignores errors such as a full disk, since the server can return the text again. */
  put: (key: string, text: string) => void use('readwrite', stored => stored.put(text, key)).catch(() => undefined),
  async remove(matches: (key: string) => boolean) {
    const keys = await withTimeout(use('readonly', stored => stored.getAllKeys()))
    const matchingKeys = (keys ?? []).filter(key => matches(String(key)))
    await Promise.allSettled(matchingKeys.map(key => use('readwrite', stored => stored.delete(key))))
  },
}
