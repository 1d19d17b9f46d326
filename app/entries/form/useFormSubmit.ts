import { events } from '@/core/events.ts'
import { getItemURL } from '@/core/org/entryTypes.ts'
import { appHistory } from '@/core/pages/appHistory.ts'
import { isLoadError } from '@/core/pages/lazy.ts'
import { router } from '@/core/pages/router.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { errorBody, isNotAccessible } from '@/core/requests/errors.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { invalidateLists } from '@/ui/list/listMemory.ts'
import type { Answer } from '@api/common.ts'
import type { DraftMissing, Editing } from '@api/entries/templates.ts'
import { getCurrentScope, onScopeDispose, ref, type Ref } from 'vue'
import { linkToOrigin } from '../drafts/createdEntries.ts'
import { localDrafts } from '../drafts/localDrafts.ts'
import { askAboutGoneDraft, type Draft } from '../drafts/useDraft.ts'
import type { useLocalDraft } from '../drafts/useLocalDraft.ts'
import type { EditConflictsOf, EntryFormKind, EntryID, EntryRecord, FormState } from './entryFormKind.ts'
import { idOf, type formRequests } from './formRequests.ts'

interface SubmitContext<Values extends object, Entry extends EntryRecord, Requests> {
  requests: Requests
  editConflicts: EditConflictsOf<Values, Entry>
  draft: Draft
  localDraft: ReturnType<typeof useLocalDraft>
  isNew: boolean
  /** Whether the form creates or edits a template. */
  isOfTemplate: boolean
  /** Whether the form is shown and can be edited. */
  isReady: Ref<boolean>
  /** Whether the edited entry was deleted meanwhile. */
  isGone: Readonly<Ref<boolean>>
  hasUnsavedChanges: () => boolean
  markSaved: () => void
  /** Saves the content as a template. Returns undefined if it wasn't saved. */
  saveAsTemplate: () => Promise<unknown>
  /** Opens the previous page. */
  leave: () => unknown
}

/** Tells the user that the form couldn't be sent (`isToSend`) or saved as a draft, because there is no connection. */
function showOfflineMessage({ isToSend, isStored }: { isToSend: boolean; isStored: boolean }) {
  const nextStep = isToSend
    ? lang.t('You’re offline. You’ll be asked to send it as soon as you’re back online.', 'templates')
    : lang.t('You’re offline. You’ll find it under “Drafts”.', 'templates')
  if (isStored) {
    void confirmModal.showMessage({ headline: lang.t('Saved on this device', 'templates'), text: nextStep })
    return
  }
  const warning = lang.t('Please keep the app open until then.', 'templates')
  void confirmModal.showMessage({ headline: lang.t('Not sent yet', 'templates'), text: `${nextStep} ${warning}` })
}

/**
 * Sends the form of an entry:
 *
 * | If                                        | then                                                             |
 * | ----------------------------------------- | ---------------------------------------------------------------- |
 * | the server accepts it                     | the next page opens                                              |
 * | the device is offline                     | the form is stored, and the user is asked to send it once online |
 * | the response gets lost                    | the request is repeated, if necessary after a restart of the app |
 * | another user has changed the entry        | both versions are merged and sent, unless there are conflicts    |
 * | another user has deleted the entry        | the form says so, and the next submit creates a new entry        |
 * | the draft of a new entry no longer exists | the user is asked whether to send this version anyway            |
 * | there is another error                    | the form stays as it is, and shows the error                     |
 */
export function useFormSubmit<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryID,
>(
  kind: EntryFormKind<Values, Entry, Whole, Name>,
  state: FormState<Values, Entry>,
  context: SubmitContext<Values, Entry, ReturnType<typeof formRequests<Values, Entry, Whole, Name>>>,
) {
  const { opened, form, files } = state
  const { requests, editConflicts, draft, localDraft } = context
  const { isNew, isOfTemplate, isReady, isGone, hasUnsavedChanges, markSaved, saveAsTemplate, leave } = context
  /** Whether the entry is being sent. The form is locked, since further input would not be sent. */
  const isSending = ref(false)
  /**
   * Whether a submit is in progress. Before the entry is sent, it waits for the template, for uploads and for a draft
   * that is being saved, and may ask the user something. The user can still type then.
   */
  let isSubmitting = false
  /**
   * Whether the form was submitted, and the next page is opening. That takes a moment, so ignore the second click of a
   * double click until then, or it would go back another page.
   */
  let isLeaving = false
  // If the next page can't be opened, the user is still here and can submit the form again.
  const allowSubmit = () => void (isLeaving = false)
  onScopeDispose(router.afterEach(allowSubmit))
  onScopeDispose(router.onError(allowSubmit))
  /** The server's response to the last submit. */
  let lastSaved: Whole | undefined
  /**
   * Whether this submit must not send the entry any more: the user has then saved a draft or discarded the form, or the
   * selected template has failed to load. Check this after each wait.
   */
  let isCancelled = false
  function cancelSubmit() {
    isCancelled = true
  }
  /** This scope is inactive once the user has left the form, which is possible while the form is being sent. */
  const page = getCurrentScope()!

  /** Sends or saves the form. Errors are shown at a field, above the form, or in a dialog. */
  async function submit() {
    if (isSubmitting || isLeaving || !isReady.value) return
    isSubmitting = true
    isCancelled = false
    let isDone = false
    // Sending may have to wait for an upload. If the app is closed before the form is sent, the next start tells the
    // user so.
    if (!isOfTemplate && hasUnsavedChanges()) void localDraft.store({ isToSend: true })
    try {
      await form.whenFilled()
      // Don't send the form if the user has left it, or if it couldn't be loaded.
      const maySave = page.active && isReady.value
      if (maySave) isDone = await draft.enqueue(save)
    } catch (failure) {
      // If a page fails to load, the router shows the error.
      if (!isLoadError(failure)) void errorHandler.errorMessage(failure)
    } finally {
      if (!isDone) localDraft.sendingFailed(!page.active)
      isSubmitting = false
      isLeaving = isDone
      isSending.value = false
    }
  }

  /** Saves the form, and returns whether its content was sent or stored. If not, the form shows errors or conflicts. */
  async function save(): Promise<boolean> {
    if (isCancelled) return false
    if (isOfTemplate) return saveTemplateAndLeave()
    if (!navigator.onLine) return storeAndLeave()
    return sendAndShow()
  }

  /** Saves the template that is created or edited. */
  async function saveTemplateAndLeave(): Promise<boolean> {
    const savedTemplate = await saveAsTemplate()
    if (!savedTemplate) return false
    markSaved()
    localDraft.end()
    leave()
    return true
  }

  /** Without a connection, stores the form on this device, and asks the user to send it once there is one. */
  async function storeAndLeave(): Promise<boolean> {
    if (!form.check()) return false
    await storeLocally({ isToSend: true })
    markSaved()
    if (page.active) leave()
    return true
  }

  /** Sends the form, and opens the next page. */
  async function sendAndShow(): Promise<boolean> {
    const submitForm = () => (kind.submit ? kind.submit({ ...state, editConflicts }, send) : form.submit(send))
    // If the next page couldn't be opened after the last submit, only open it now: don't create the entry twice.
    const isAlreadySaved = lastSaved && !hasUnsavedChanges()
    const saved = isAlreadySaved ? lastSaved : await files.afterUploads(submitForm, () => !isCancelled)
    if (!saved) return false
    lastSaved = saved
    markSaved()
    if (opened.asking) {
      void linkToOrigin(opened.asking, saved)
      // The entry is linked now. Forget its origin, or a restart would link it a second time. `url` is still needed to
      // go back.
      opened.asking = { url: opened.asking.url }
      void localDraft.store()
    }
    try {
      await showSaved(saved)
    } finally {
      // Delete the local copy only after the next page is shown: if the app is closed before, the next start tells the
      // user that the entry was sent.
      draft.sent()
      localDraft.end()
    }
    return true
  }

  /**
   * Sends the form. Asks the user how to continue if the entry was deleted in the meantime, or the draft was sent from
   * another device.
   */
  async function send(): Promise<Whole | undefined> {
    try {
      return await editConflicts.sendMerged(sendEntry)
    } catch (failure) {
      if (isNotAccessible(failure) && (await isEntryDeleted())) {
        // Keep the form open, so that the user can save its content as a new entry.
        editConflicts.markDeleted()
        files.dropEntryFiles()
        return undefined
      }

      const { isDraftGone } = errorBody<DraftMissing>(failure)
      if (!isDraftGone) throw failure
      const question = lang.t('Send this version anyway?', 'templates')
      const isConfirmed = await askAboutGoneDraft(question, lang.t('Send', 'ideas'))
      if (!isConfirmed) return undefined
      // Without the IDs of the draft, the server accepts the entry.
      draft.reset()
      return send()
    }
  }

  /** Whether the edited entry was deleted. The server's "not found" may also be about a file or another entry. */
  async function isEntryDeleted(): Promise<boolean> {
    if (!kind.changed || isGone.value) return false
    return requests.read(kind.changed, false).then(() => false, isNotAccessible)
  }

  /** Sends the form once. If the edited entry was deleted, creates a new one. */
  async function sendEntry(): Promise<Whole | undefined> {
    const changed = isGone.value ? undefined : kind.changed
    const { path, body: content } = await requests.request(changed, editConflicts.known.value?.editVersion)
    const body = { ...content, ...draft.sentFields() }
    if (isCancelled) return undefined
    isSending.value = true
    void localDraft.store({ sent: { path, body } })
    try {
      return await ajax(path).change<Whole>(body, { key: localDraft.key })
    } catch (failure) {
      isSending.value = false
      localDraft.sendingFailed(!page.active)
      throw failure
    }
  }

  /**
   * Stores the form on this device until there is a connection. If the device has no space left, the form is only kept
   * until the app is closed.
   */
  async function storeLocally({ isToSend }: { isToSend: boolean }): Promise<void> {
    await localDraft.store({ isToSend })
    const isStored = localDrafts.isStored.value
    // This draft is lost when the app is closed. Mark it to be sent, so that the user is asked to send it as soon as there
    // is a connection.
    if (!isStored && !isToSend) return storeLocally({ isToSend: true })

    const showMessage = () => showOfflineMessage({ isToSend, isStored })
    // Open the message after leaving the page: an open dialog would swallow the step back.
    if (page.active) page.run(() => onScopeDispose(showMessage))
    else showMessage()
  }

  /** Updates the lists, and opens the next page unless the user has left the form. */
  async function showSaved(saved: Whole) {
    const { entry: savedEntry } = kind.entryIn(saved)
    opened.intent?.resolve(saved)
    events.emit(isNew ? 'itemCreated' : 'itemUpdated', { item: savedEntry })
    // Reload the lists when they are opened next: only the server knows the entry's position in them.
    invalidateLists()
    if (page.active) await openNextPage(savedEntry, (saved as Editing).isLost)
  }

  /** `isLost` means that the user may no longer read the entry, because they have just reassigned it. */
  async function openNextPage(savedEntry: Entry, isLost = false) {
    // If another page has asked for this new entry, return to that page.
    if (opened.asking?.url) return appHistory.leaveFor(opened.asking.url)
    if (opened.intent?.infos.preventOpening) return

    const { taskID, dayID, quorlID } = savedEntry
    const url = getItemURL({ itemType: kind.word(), ID: idOf(savedEntry), taskID, dayID, quorlID })
    if (isLost) {
      // If the user came from the entry's page, go back past it.
      if (appHistory.get(-2) === url) appHistory.forgetCurrentPage()
      leave()
      return
    }
    if (!isNew) return appHistory.leaveFor(url)
    // If the entry's page can't be loaded, open the form of the entry instead.
    await router.replace(url + (kind.newQuery?.() ?? '')).catch(() => router.replace(kind.editUrl(savedEntry)))
  }

  return { isSending, submit, cancelSubmit, storeLocally }
}
