import { ajax } from '@/core/requests/ajax.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { AttachmentRecord, UploadTicket } from '@api/entries/attachments.ts'
import type { Id } from '@api/common.ts'
import { debounce } from 'quasar'
import { onScopeDispose, watch, type WatchSource } from 'vue'
import { unsentFiles } from './unsentFiles.ts'

/** What belongs to a text that was not sent, besides the text. */
export interface UnsentState {
  /** The session with its files, which wait on the server. */
  ticket?: UploadTicket | null
  uploaded?: AttachmentRecord[]
  /** Where a moment is shared. */
  quorlID?: Id
  /** Which version of a moment she has changed. */
  editVersion?: Id
  /** What else was typed into the same form. */
  values?: object
  /** What it was sent with: sent again, it is there once. */
  key?: string
  time: number
}

/** The server keeps files that wait for a save for 30 days. */
const longestWait = 29 * 86_400_000
const storeAfter = 300

/** What was written and not sent, kept on this device for whoever wrote it until it is sent or given up. */
export function unsentText(key: string) {
  const store = localStorageCache(String(ajax.getUID() ?? ''))
  const stateKey = `${key}_state`
  const getText = () => store.getItem<string>(key) ?? ''
  function getState(): UnsentState | undefined {
    const state = store.getItem<UnsentState>(stateKey)
    return state && Date.now() - state.time < longestWait ? state : undefined
  }
  return {
    key,
    getText,
    getState,
    /** Words, or files alone, also such as have not arrived. */
    isThere: () => Boolean(getText() || getState()?.uploaded?.length) || unsentFiles.areThere(key),
    set(text: string, state: Omit<UnsentState, 'time'>) {
      if (text) store.setItem(key, text, true)
      else store.removeItem(key)
      if (state.ticket || state.key !== undefined || state.quorlID !== undefined || state.values)
        store.setItem(stateKey, { ...state, time: Date.now() }, true)
      else store.removeItem(stateKey)
    },
    remove() {
      store.removeItem(key)
      store.removeItem(stateKey)
      unsentFiles.forget(key)
    },
  }
}

/**
 * Calls `store` soon after any of what it keeps has changed, and before the app is left. Gives the call that waits. Where
 * nothing has changed, another tab may know better.
 */
export function storeInTime(kept: WatchSource[], store: () => void) {
  let isStored = true
  function storeNow() {
    if (isStored) return
    isStored = true
    store()
  }
  const storeSoon = debounce(storeNow, storeAfter)
  function change() {
    isStored = false
    storeSoon()
  }
  watch(kept, change, { deep: true })
  // Phones end an app in the background without a word.
  document.addEventListener('visibilitychange', storeNow)
  onScopeDispose(() => {
    document.removeEventListener('visibilitychange', storeNow)
    storeNow()
  })
  return storeSoon
}
