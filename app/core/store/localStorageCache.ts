import { lang } from '@/i18n/lang.ts'
import { largeTexts } from './largeTexts.ts'

export interface Store {
  /** null when there is none, or none that can be read. */
  getItem<T>(key: string): T | null
  /** With `protect`, the entry survives when room must be made. */
  setItem(key: string, value: unknown, protect?: boolean): void
  removeItem(key: string): void
  /** The stored JSON text itself, for those who compare before they parse. */
  getText(key: string): string | null
  setText(key: string, text: string, protect?: boolean): void
  /** For what the server can give again. A large text waits until nobody does anything: to write it delays every tap. */
  setTextLater(key: string, text: string): void
  /** What was too large for this store. */
  getLargeText(key: string): Promise<string | undefined>
}

const protectedKey = 'protect'
const corruption = ['NS_ERROR_FILE_CORRUPTED', 'NS_ERROR_FILE_ACCESS_DENIED', 'NS_ERROR_FAILURE']

let device = reachStorage()
let toldCorruption = false
/** Sizes that were refused even with all room made: trying again would only empty and refill the storage each time. */
const refused = new Map<string, number>()

function reachStorage(): Storage | undefined {
  try {
    return window.localStorage
  } catch {
    return undefined
  }
}

/** Tells once at the start when this browser keeps nothing. */
export function checkStorage() {
  device = reachStorage()
  if (device) return
  window.alert(
    lang.t(
      'It seems you have disabled cookies or local storage in your browser. You might be unable to login.',
      'mobileApp',
    ),
  )
}

function read(key: string): string | null {
  try {
    return device?.getItem(key) || null
  } catch (error) {
    if (!toldCorruption && corruption.includes((error as Error).name)) {
      toldCorruption = true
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

/** null for a text that is no JSON. */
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
    device?.setItem(key, text)
    return true
  } catch {
    return false
  }
}

/** The lists from which a session is built. */
export const sessionLists = ['quorl.json', 'user.json', 'group.json', 'quorl2user.json', 'group2user.json'] as const
/** Without these nobody gets in, or can do anything there, while there is no network. */
const wayIn: string[] = [...sessionLists, 'user/rightInfo.json']
const isWayIn = (key: string) => wayIn.includes(key.replace(/^\d+/, ''))
/** Whoever scrolls on through a list leaves dozens. */
const isFurtherPage = (key: string) => key.includes('"first":')
const week = 7 * 24 * 3600 * 1000
/** Each day brings entries of its own, which nobody opens later. They end with when they were read. */
const isOldEntry = (text: string) => Number(/"askedAt":(\d+)}$/.exec(text)?.[1]) < Date.now() - week
/** By their full keys, what was read or written since the app has started. Lists of former days aren't among it. */
const used = new Set<string>()

/**
 * Makes room by dropping what the server can give again, what is needed least first; puts it all back when the new text
 * doesn't fit even then.
 */
function writeWithRoomMade(storage: Storage, key: string, text: string) {
  const kept = new Set([...getProtected(), protectedKey, key])
  const others = keysOf(storage).filter(other => !kept.has(other) && !isWayIn(other))
  const dropped: [string, string][] = []
  const turns: [string, string][][] = [[], [], [], []]
  for (const other of others) {
    const former = storage.getItem(other) ?? ''
    turns[isFurtherPage(other) ? 0 : isOldEntry(former) ? 1 : used.has(other) ? 3 : 2]!.push([other, former])
  }
  for (const turn of turns) {
    dropped.push(...turn)
    for (const [other] of turn) storage.removeItem(other)
    if (write(key, text)) return
  }
  refused.set(key, text.length)
  for (const [other, former] of dropped) write(other, former)
}

const large = 50_000
/** Larger ones have a store of their own. */
const largest = 300_000
const patience = 3000
/** Texts that are yet to be written, by their full keys. */
const unwritten = new Map<string, string>()
/** The prefixes of those who have signed out here. The page is about to be loaded anew. */
const left = new Set<string>()

function writeNow(key: string) {
  const text = unwritten.get(key)
  unwritten.delete(key)
  if (text === undefined) return
  if (text.length <= largest) return keep(key, text)
  device?.removeItem(key)
  largeTexts.put(key, text)
}
// Not every phone tells when it is idle.
const whenFree = (work: () => void) =>
  'requestIdleCallback' in window ? requestIdleCallback(work, { timeout: patience }) : setTimeout(work, patience / 10)
window.addEventListener('pagehide', () => [...unwritten.keys()].forEach(writeNow))

function keep(key: string, text: string, protect = false) {
  used.add(key)
  if (!device || text.length >= (refused.get(key) ?? Infinity)) return
  if (protect) setProtected(key)
  if (!write(key, text)) writeWithRoomMade(device, key, text)
}

/** A small store on the device. Its entries begin with the prefix, so stores with the same prefix share them. */
export function localStorageCache(prefix = ''): Store {
  const store: Store = {
    getItem: key => readJson(store.getText(key)),
    setItem: (key, value, protect) => store.setText(key, JSON.stringify(value), protect),
    removeItem(key) {
      unwritten.delete(prefix + key)
      device?.removeItem(prefix + key)
    },
    getText(key) {
      used.add(prefix + key)
      return unwritten.get(prefix + key) ?? read(prefix + key)
    },
    setText(key, text, protect) {
      if (left.has(prefix) && !protect) return
      unwritten.delete(prefix + key)
      keep(prefix + key, text, protect)
    },
    setTextLater(key, text) {
      const full = prefix + key
      if (text.length < large || left.has(prefix)) return store.setText(key, text)
      if (!unwritten.has(full)) whenFree(() => writeNow(full))
      unwritten.set(full, text)
    },
    getLargeText: key => largeTexts.get(prefix + key),
  }
  return store
}

/**
 * Nobody else at this device reads what this person has read. What she has typed, and what waits to be sent, is
 * protected, and stays for her.
 */
export async function forgetAnswers(userID: string) {
  left.add(userID)
  const isHers = (key: string) => key.startsWith(userID) && !/^\d/.test(key.slice(userID.length))
  for (const key of unwritten.keys()) if (isHers(key)) unwritten.delete(key)
  const kept = getProtected()
  for (const key of device ? keysOf(device) : []) if (isHers(key) && !kept.includes(key)) device!.removeItem(key)
  await largeTexts.remove(isHers)
}

function setProtected(key: string) {
  const keys = getProtected()
  if (!keys.includes(key)) keep(protectedKey, JSON.stringify([...keys, key]))
}
