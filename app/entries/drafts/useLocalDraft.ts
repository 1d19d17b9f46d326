import { router } from '@/core/pages/router.ts'
import { makeid } from '@/core/random.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { debounce } from 'quasar'
import { computed, getCurrentScope, onScopeDispose, watch } from 'vue'
import { showLostPhotos } from '../uploads/missingFiles.ts'
import { draftFiles, localDrafts, type FormContent, type LocalDraft } from './localDrafts.ts'
import type { Draft } from './useDraft.ts'

interface DraftSource {
  draft: Draft
  /** Whether the form has content that the user could lose. */
  hasContent: () => boolean
  about: () => Pick<LocalDraft, 'word' | 'title' | 'quorlID' | 'asking'>
  content: () => Omit<FormContent, 'files'>
  /** Files that were chosen, but aren't uploaded yet. */
  files: () => File[]
}

/** Whether the user wants to send a draft, or has already sent it. */
type DraftState = Pick<LocalDraft, 'isToSend' | 'sent'>

const storeDelayMs = 400

/**
 * Returns a key that identifies a form by its address. Drafts have the same key as their form, templates a different
 * one.
 */
export function formKeyOf(address: string): string {
  const { path, query } = router.resolve(address)
  return [path, query.type, query.editTemplateID, query.createTemplate].join(' ')
}

/** The address that opens the form again with the content of this draft. */
export function addressOf({ address, key, draftID }: LocalDraft): string {
  const { path, query: formQuery } = router.resolve(address)
  const draftQuery = draftID ? { draftID: String(draftID) } : {}
  // Without `intentID`, because the page that asked for the entry is no longer waiting for it.
  const query = { ...formQuery, ...draftQuery, intentID: undefined, copy: key }
  return router.resolve({ path, query }).fullPath
}

/**
 * Calls `store` shortly after each change of a form, and at once when the app goes to the background, since phones may
 * close it there. Returns a function that cancels the pending call.
 */
function storeOnChange(store: () => unknown) {
  const storeNow = () => void store()
  const storeSoon = debounce(storeNow, storeDelayMs)
  const listening = new AbortController()
  const { signal } = listening
  // Every change of a form comes with one of these events. Watching all its values would slow down typing.
  for (const event of ['input', 'change', 'click']) document.addEventListener(event, storeSoon, { signal })
  document.addEventListener('visibilitychange', storeNow, { signal })
  window.addEventListener('pagehide', storeNow, { signal })
  onScopeDispose(() => {
    storeSoon.cancel()
    listening.abort()
  })
  return storeSoon.cancel
}

/**
 * The draft of a form on this device. It is stored right after each change, so that nothing is lost by a reload, an
 * empty battery or a missing connection:
 *
 * | The form                        | Stored on this device                                       |
 * | ------------------------------- | ----------------------------------------------------------- |
 * | has no unsaved changes          | nothing                                                     |
 * | has unsaved changes             | its content, or only a reference if the server has the same |
 * | is to be sent, or is being sent | likewise, even without changes, until the server has it     |
 *
 * See `useFormContent()` for how drafts are opened.
 */
export function useLocalDraft(source: DraftSource) {
  const { fullPath, query } = router.currentRoute.value
  // Find out which drafts are open in other tabs. If the app starts with this form, that isn't known yet.
  void localDrafts.findOtherLocks()
  const named = localDrafts.find(query.copy as string | undefined)
  const fromAddress = named?.sent ? undefined : named
  /** The key under which the form is stored. Changes when the user continues with another draft, or ends this one. */
  let key = fromAddress?.key ?? makeid()
  /** Whether the form is still being filled from its stored draft, which must not be overwritten yet. */
  let isFilling = Boolean(fromAddress)
  const scope = getCurrentScope()!

  localDrafts.hold(key)
  onScopeDispose(() => localDrafts.release(key))
  const cancelPendingStore = storeOnChange(store)
  // After the server has saved the draft, this device only needs a reference to it.
  watch(source.draft.known, () => void store())

  /**
   * Stores the form on this device, or removes the stored draft if it is no longer needed. The draft keeps its state
   * unless there is a new one. Resolves when the files are stored, too.
   *
   * The draft itself is stored before the first `await`, since `resume()` switches the key right after this call.
   */
  async function store(newState?: DraftState) {
    if (isFilling) {
      // Only the state may change now.
      if (newState) localDrafts.change(key, newState)
      return
    }
    const { isToSend, sent } = newState ?? localDrafts.find(key) ?? {}
    const isNeeded = isToSend || sent || source.hasContent()
    if (!isNeeded) return localDrafts.forget(key)

    const { draft } = source
    const files = source.files()
    const isOnServer = draft.isComplete() && !files.length
    localDrafts.put({
      key,
      address: fullPath,
      ...source.about(),
      time: Date.now(),
      ...draft.known.value,
      content: isOnServer ? undefined : { ...source.content(), files: files.map(draftFiles.add) },
      isToSend,
      sent,
    })
    await Promise.all(files.map(draftFiles.put))
  }

  /** Stores the content of the form under another key from now on. */
  function switchKey(next: string) {
    localDrafts.release(key)
    key = next
    // Don't lock the draft after the form was closed, so that it can be opened elsewhere.
    if (scope.active) localDrafts.hold(key)
  }

  return {
    /** The draft that the address names. It opens without asking the user. */
    fromAddress,
    /** An unfinished draft of the same form, which the user can continue. */
    offered: computed(() => {
      if (fromAddress) return undefined
      const formKey = formKeyOf(fullPath)
      return localDrafts.waiting.findLast(({ sent, address }) => !sent && formKeyOf(address) === formKey)
    }),
    /** Continues with this draft. `fill` receives the files that aren't uploaded yet. */
    async resume(storedDraft: LocalDraft, fill: (files: File[]) => Promise<unknown>) {
      // The form already has this key if the address names the draft, or if the user has tapped twice.
      const isOwnDraft = storedDraft.key === key
      const fallbackKey = isOwnDraft ? makeid() : key
      if (!isOwnDraft) {
        // The text typed so far becomes a draft of its own, which is offered next.
        void store()
        switchKey(storedDraft.key)
      }
      isFilling = true
      const pendingFiles = storedDraft.content?.files ?? []
      const storedFiles = await Promise.all(pendingFiles.map(draftFiles.get))
      const files = storedFiles.filter(file => file !== undefined)
      try {
        await fill(files)
      } catch (failure) {
        // The draft can't be loaded now. It stays stored, and this form stays as it was.
        switchKey(fallbackKey)
        throw failure
      } finally {
        isFilling = false
      }
      if (files.length < pendingFiles.length) showLostPhotos()
    },
    get key() {
      return key
    },
    store,
    /**
     * Call this if sending has failed, so that the draft is offered again. If the form was closed, the user is asked to
     * send it. If they were signed out, the next login reports the result.
     */
    sendingFailed(isToSend: boolean) {
      if (ajax.getUID()) localDrafts.change(key, { sent: undefined, isToSend })
    },
    /**
     * Ends the draft, because its content was sent, discarded or saved on the server. Further input becomes a new
     * draft.
     */
    end() {
      // The tap that discards or sends the form would otherwise store it again.
      cancelPendingStore()
      localDrafts.forget(key)
      switchKey(makeid())
    },
  }
}
