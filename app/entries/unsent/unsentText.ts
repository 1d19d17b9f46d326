import { ajax } from '@/core/requests/ajax.ts'
import { localStorageCache } from '@/core/store/localStorageCache.ts'
import type { AttachmentRecord, UploadTicket } from '@api/entries/attachments.ts'
import type { Id } from '@api/common.ts'
import { debounce } from 'quasar'
import { onScopeDispose, watch, type WatchSource } from 'vue'
import { unsentFiles } from './unsentFiles.ts'

/** Additional data of an unsent text. */
export interface UnsentState {
  /** The upload session, whose files are on the server. */
  ticket?: UploadTicket | null
  uploaded?: AttachmentRecord[]
  /** The hotel in which a moment is to be shared. */
  quorlID?: Id
  /** The version of the edited moment. */
  editVersion?: Id
  /** The other fields of the form. */
  values?: object
  /** Idempotency key, so that sending the text again creates no duplicate. */
  key?: string
  time: number
}

/** An unsent text expires earlier than its uploaded files, which the server deletes after 30 days. */
const maxAgeMs = 29 * 86_400_000
const storeDelayMs = 300

/** An unsent text of the user, stored on this device until it is sent or discarded. */
export function unsentText(key: string) {
  const store = localStorageCache(String(ajax.getUID() ?? ''))
  const stateKey = `${key}_state`
  const getText = () => store.getItem<string>(key) ?? ''
  function getState(): UnsentState | undefined {
    const state = store.getItem<UnsentState>(stateKey)
    return state && Date.now() - state.time < maxAgeMs ? state : undefined
  }
  return {
    key,
    getText,
    getState,
    /** Whether there is text or files, including those that aren't uploaded yet. */
    isThere: () => Boolean(getText() || getState()?.uploaded?.length) || unsentFiles.areThere(key),
    set(text: string, state: Omit<UnsentState, 'time'>) {
      if (text) store.setProtectedItem(key, text)
      else store.removeItem(key)

      const hasState = state.ticket || state.values || state.key !== undefined || state.quorlID !== undefined
      if (hasState) store.setProtectedItem(stateKey, { ...state, time: Date.now() })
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
 * Autosave: calls `store` shortly after a change of `kept`, and before the app is left. Returns the debounced function,
 * to cancel it. Without a change, it doesn't store anything, since another tab may have newer content.
 */
export function autosave(kept: WatchSource[], store: () => void) {
  let isStored = true
  function storeNow() {
    if (isStored) return
    isStored = true
    store()
  }
  const storeSoon = debounce(storeNow, storeDelayMs)
  function change() {
    isStored = false
    storeSoon()
  }
  watch(kept, change, { deep: true })
  // Store the text when the app goes into the background, since phones may close it there without notice.
  document.addEventListener('visibilitychange', storeNow)
  onScopeDispose(() => {
    document.removeEventListener('visibilitychange', storeNow)
    storeNow()
  })
  return storeSoon
}
