import { lang } from '@/i18n/lang.ts'
import { largeTexts } from './largeTexts.ts'

export interface Store {
  /** Returns null if there is no entry, or if it can't be read. */
  getItem<T>(key: string): T | null
  setItem(key: string, value: unknown): void
  /** Stores an entry that is never removed to make space. */
  setProtectedItem(key: string, value: unknown): void
  removeItem(key: string): void
  /** Returns the stored JSON text, for callers that compare before they parse. */
  getText(key: string): string | null
  /** Like `setProtectedItem()`, for a JSON text. */
  setProtectedText(key: string, text: string): void
  /**
   * Stores data that the server can return again. A large text is written when the browser is idle, since writing it
   * delays every tap.
   */
  setTextLater(key: string, text: string): void
  /** Returns a text that was too large for localStorage. */
  getLargeText(key: string): Promise<string | undefined>
}

const protectedKey = 'protect'
const corruption = ['NS_ERROR_FILE_CORRUPTED', 'NS_ERROR_FILE_ACCESS_DENIED', 'NS_ERROR_FAILURE']

let browserStorage = reachStorage()
let isCorruptionReported = false
/**
 * Lengths of texts that didn't fit even after all space was made, by key. Trying to store them again would only empty
 * and refill the storage each time.
 */
const tooLargeTexts = new Map<string, number>()

function reachStorage(): Storage | undefined {
  try {
    return window.localStorage
  } catch {
    return undefined
  }
}

/** Warns the user if this browser stores nothing. */
export function checkStorage() {
  browserStorage = reachStorage()
  if (browserStorage) return
  window.alert(
    lang.t(
      'It seems you have disabled cookies or local storage in your browser. You might be unable to login.',
      'mobileApp',
    ),
  )
}

function read(key: string): string | null {
  try {
    return browserStorage?.getItem(key) || null
  } catch (error) {
    if (!isCorruptionReported && corruption.includes((error as Error).name)) {
      isCorruptionReported = true
      window.alert(
        lang.t(
          "Sorry, it looks like your browser storage has been corrupted. Please clear your storage by going to Tools -> Clear Recent History -> Cookies and set time range to 'Everything'. This will remove the corrupted browser storage across all sites.",
          'mobileApp',
        ),
      )
    }
    return null
  }
}

/** Parses a JSON text. Returns null if it isn't valid. */
export function readJson<T>(text: string | null): T | null {
  if (!text) return null
  try {
    return JSON.parse(text) as T
  } catch {
    return null
  }
}

const getProtected = () => readJson<string[]>(read(protectedKey)) ?? []

const keysOf = (storage: Storage) => Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '')

function write(key: string, text: string): boolean {
  try {
    browserStorage?.setItem(key, text)
    return true
  } catch {
    return false
  }
}

/** Paths of the lists from which a session is built. */
export const sessionLists = ['quorl.json', 'user.json', 'group.json', 'quorl2user.json', 'group2user.json'] as const
/** Without these responses, nobody can start or use the app while offline. */
const offlineEssentials: string[] = [...sessionLists, 'user/rightInfo.json']
const isOfflineEssential = (key: string) => offlineEssentials.includes(key.replace(/^\d+/, ''))
/** Whether a cached response is a later page of a list. Scrolling through a list leaves dozens of them. */
const isLaterPage = (key: string) => key.includes('"first":')
const weekMs = 7 * 24 * 3600 * 1000
/** Whether the text is an entry that was loaded more than a week ago. Such a text ends with the time of loading. */
const isOldEntry = (text: string) => Number(/"askedAt":(\d+)}$/.exec(text)?.[1]) < Date.now() - weekMs
/** Full keys of everything that was read or written since the app started. Lists of previous days aren't among them. */
const usedKeys = new Set<string>()

/**
 * Makes space by removing cached responses, the least needed first. Restores all of them if the new text doesn't fit
 * even then.
 */
function writeAfterFreeingSpace(storage: Storage, key: string, text: string) {
  const keptKeys = new Set([...getProtected(), protectedKey, key])
  const removableKeys = keysOf(storage).filter(other => !keptKeys.has(other) && !isOfflineEssential(other))
  const groups: [key: string, text: string][][] = [[], [], [], []]
  for (const removableKey of removableKeys) {
    const removableText = storage.getItem(removableKey) ?? ''
    groups[removalGroup(removableKey, removableText)]!.push([removableKey, removableText])
  }
  for (const group of groups) {
    for (const [removableKey] of group) storage.removeItem(removableKey)
    if (write(key, text)) return
  }
  tooLargeTexts.set(key, text.length)
  for (const [removedKey, removedText] of groups.flat()) write(removedKey, removedText)
}

/** Returns when a cached response is removed to make space: 0 is first, 3 last. */
function removalGroup(key: string, text: string): 0 | 1 | 2 | 3 {
  if (isLaterPage(key)) return 0
  if (isOldEntry(text)) return 1
  return usedKeys.has(key) ? 3 : 2
}

const largeTextLength = 50_000
/** Larger texts are stored in `largeTexts`. */
const maxTextLength = 300_000
const idleTimeoutMs = 3000
/** Texts that are still to be written to localStorage, by full key. */
const pendingWrites = new Map<string, string>()
/** Prefixes of users who have signed out on this page. It is about to be reloaded, and caches nothing more for them. */
const signedOutPrefixes = new Set<string>()

function writePending(key: string) {
  const text = pendingWrites.get(key)
  pendingWrites.delete(key)
  if (text === undefined) return
  if (text.length <= maxTextLength) return writeText(key, text)
  browserStorage?.removeItem(key)
  largeTexts.put(key, text)
}
// Not every browser supports `requestIdleCallback`.
const whenIdle = (work: () => void) =>
  'requestIdleCallback' in window
    ? requestIdleCallback(work, { timeout: idleTimeoutMs })
    : setTimeout(work, idleTimeoutMs / 10)
window.addEventListener('pagehide', () => [...pendingWrites.keys()].forEach(writePending))

function writeText(key: string, text: string, { isProtected = false } = {}) {
  usedKeys.add(key)
  if (!browserStorage || text.length >= (tooLargeTexts.get(key) ?? Infinity)) return
  if (isProtected) setProtected(key)
  if (!write(key, text)) writeAfterFreeingSpace(browserStorage, key, text)
}

/** A store in localStorage. All its keys begin with the prefix, so stores with the same prefix share their entries. */
export function localStorageCache(prefix = ''): Store {
  function setText(key: string, text: string) {
    if (signedOutPrefixes.has(prefix)) return
    pendingWrites.delete(prefix + key)
    writeText(prefix + key, text)
  }
  const store: Store = {
    getItem: key => readJson(store.getText(key)),
    setItem: (key, value) => setText(key, JSON.stringify(value)),
    setProtectedItem: (key, value) => store.setProtectedText(key, JSON.stringify(value)),
    removeItem(key) {
      pendingWrites.delete(prefix + key)
      browserStorage?.removeItem(prefix + key)
    },
    getText(key) {
      usedKeys.add(prefix + key)
      return pendingWrites.get(prefix + key) ?? read(prefix + key)
    },
    setProtectedText(key, text) {
      pendingWrites.delete(prefix + key)
      writeText(prefix + key, text, { isProtected: true })
    },
    setTextLater(key, text) {
      const isLarge = text.length >= largeTextLength
      if (!isLarge || signedOutPrefixes.has(prefix)) return setText(key, text)
      const fullKey = prefix + key
      if (!pendingWrites.has(fullKey)) whenIdle(() => writePending(fullKey))
      pendingWrites.set(fullKey, text)
    },
    getLargeText: key => largeTexts.get(prefix + key),
  }
  return store
}

/**
 * Deletes the cached responses of a user who signs out, so that nobody else can read them on this device. Protected
 * entries stay: text that the user has typed, and changes that are not sent yet.
 */
export async function deleteCachedResponses(userID: string) {
  signedOutPrefixes.add(userID)
  // Keys begin with the user's ID. The ID 12 must not match the keys of user 123.
  const belongsToUser = (key: string) => key.startsWith(userID) && !/^\d/.test(key.slice(userID.length))
  for (const key of pendingWrites.keys()) {
    if (belongsToUser(key)) pendingWrites.delete(key)
  }
  const protectedKeys = getProtected()
  for (const key of browserStorage ? keysOf(browserStorage) : []) {
    if (belongsToUser(key) && !protectedKeys.includes(key)) browserStorage!.removeItem(key)
  }
  await largeTexts.remove(belongsToUser)
}

function setProtected(key: string) {
  const keys = getProtected()
  if (!keys.includes(key)) writeText(protectedKey, JSON.stringify([...keys, key]))
}
