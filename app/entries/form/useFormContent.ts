import { rights } from '@/core/org/rights.ts'
import { isNotAccessible, isNetworkError } from '@/core/requests/errors.ts'
import { whenOnlineAgain } from '@/core/requests/network.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { Answer, Id } from '@api/common.ts'
import { onBeforeMount, ref, type Ref } from 'vue'
import { localDrafts, type LocalDraft } from '../drafts/localDrafts.ts'
import type { Draft } from '../drafts/useDraft.ts'
import type { useLocalDraft } from '../drafts/useLocalDraft.ts'
import type { EditConflictsOf, EntryFormKind, EntryID, EntryRecord, FormState } from './entryFormKind.ts'
import { fileSubjectOf, idOf, type formRequests } from './formRequests.ts'
import { useEditLock } from './useEditLock.ts'
import { useFormDraft } from './useFormDraft.ts'
import { useFormTemplate } from './useFormTemplate.ts'

interface FormContext<Values extends object, Entry extends EntryRecord, Requests> {
  requests: Requests
  editConflicts: EditConflictsOf<Values, Entry>
  draft: Draft
  localDraft: ReturnType<typeof useLocalDraft>
  isReady: Ref<boolean>
  /** Prevents a pending submit from sending the form. */
  cancelSubmit: () => void
  leave: () => unknown
}

/**
 * Fills a form when it opens. The second source overwrites the first:
 *
 * | The form         | is first filled from | and then from                           |
 * | ---------------- | -------------------- | --------------------------------------- |
 * | creates an entry | the previous page    | an unfinished draft, or else a template |
 * | copies an entry  | that entry           | an unfinished draft                     |
 * | edits an entry   | that entry           | an unfinished draft with changes to it  |
 *
 * Exception: a new entry whose draft is only on the server is filled from that draft alone.
 *
 * There are two kinds of drafts:
 *
 * | Draft         | Stored                              | Opened by                                            |
 * | ------------- | ----------------------------------- | ---------------------------------------------------- |
 * | on the device | right after each change             | `?copy=…`, or the user accepts the offer in the form |
 * | on the server | every minute, and with "Save draft" | `?draftID=…`                                         |
 *
 * If the address names both, the one on the device wins, because it is newer. It has no `content` if the server has the
 * same, and then the server's is loaded.
 *
 * If the edited entry was deleted, an unfinished draft on the device opens without asking, since there is nothing else
 * to show.
 */
export function useFormContent<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryID,
>(
  kind: EntryFormKind<Values, Entry, Whole, Name>,
  state: FormState<Values, Entry>,
  context: FormContext<Values, Entry, ReturnType<typeof formRequests<Values, Entry, Whole, Name>>>,
) {
  const { opened, quorlID, entry, form, files } = state
  const { requests, editConflicts, draft, localDraft, isReady, cancelSubmit, leave } = context
  const { changed, copied } = kind
  const { draftID, editTemplateID } = opened
  const storedDraft = localDraft.fromAddress
  const isEdit = Boolean(changed || editTemplateID)
  const hasDraft = Boolean(storedDraft || draftID)
  const failure = ref<unknown>()
  const lock = useEditLock(leave)
  const { fillFromPreviousPage, fillFromInitialTemplate, applyTemplate, leaveTemplate } = useFormTemplate(kind, state, {
    read: requests.read,
    draft,
    cancelSubmit,
  })
  const { reopened, resumeFromDevice, resumeFromServer } = useFormDraft(kind, state, {
    requests,
    editConflicts,
    draft,
    localDraft,
    leaveTemplate,
  })

  let opening: Promise<void> | undefined
  function open(): Promise<void> {
    opening = form.addPending(load())
    return opening
  }

  async function load() {
    failure.value = undefined
    if (draftID && localDrafts.isSent(draftID)) return void leave()
    const isBlank = !isEdit && !copied && !hasDraft
    try {
      // Don't use `await` without need, so that a new form is shown at once, without a placeholder.
      if (kind.loadRequired) await kind.loadRequired()
      if (isBlank) await openBlank()
      else await openExisting()
    } catch (reason) {
      failure.value = reason
      isReady.value = false
    }
  }

  /** Shows an empty form, so that the user can type at once. It can't be sent before its default values are loaded. */
  async function openBlank() {
    isReady.value = true
    // The fields and their initial values depend on the user's permissions.
    await rights.ready()
    try {
      await fillFromPreviousPage()
      await fillFromInitialTemplate()
    } catch (reason) {
      // The form also works without default values. But if the user has selected a template, let them notice that it
      // is missing, before the form is sent without it.
      if (!opened.useTemplateID) return
      cancelSubmit()
      void errorHandler.errorMessage(reason)
    }
  }

  /** Fills the form with existing content, and then shows it. */
  async function openExisting() {
    await rights.ready()

    if (isEdit) await fillFromEdited()
    else if (copied) await fillFromCopied(copied)
    else if (storedDraft) await fillFromPreviousPage()

    const isDeleted = isEdit && !editConflicts.known.value
    const offeredDraft = localDraft.offered.value
    // The draft on this device is newer than the one on the server.
    if (storedDraft) await resumeFromDevice(storedDraft)
    else if (draftID) await resumeFromServer(draftID)
    else if (isDeleted && offeredDraft) await resumeFromDevice(offeredDraft)

    isReady.value = true
  }

  /** Fills the form from the entry that is copied. */
  async function fillFromCopied(ID: Id) {
    const { entry: copiedEntry, files: copiedFiles } = await requests.read(ID, false)
    quorlID.value = copiedEntry.quorlID
    entry.value = copiedEntry
    kind.beforeFill?.(copiedEntry)
    const values = await kind.valuesOf(copiedEntry, { source: 'copy', options: {}, replaces: false }, state)
    // The user has typed none of this, so a template may replace it.
    await form.restore(values, [])
    form.markSaved()
    files.begin(copiedFiles)
  }

  /** Fills the form from the entry or template that is edited, unless it was deleted. */
  async function fillFromEdited() {
    const saved = await readSaved()
    if (!saved) return editConflicts.markDeleted()

    const { found, values, isLocked } = saved
    quorlID.value = found.entry.quorlID
    entry.value = found.entry
    kind.beforeFill?.(found.entry)
    form.fill(values)
    const sharedValues = Object.entries(values).filter(([name]) => !kind.isPersonal?.(found.entry, name))
    editConflicts.known.value = { ...saved, values: Object.fromEntries(sharedValues) as Partial<Values> }
    files.begin(found.files, fileSubjectOf(kind, found.entry))
    if (!changed) return
    const lockTarget = { itemType: kind.lockedAs, itemID: idOf(found.entry), quorlID: found.entry.quorlID }
    void lock.take(lockTarget, isLocked)
  }

  /**
   * Loads the entry or template that is edited. If that fails, the user can still continue with a draft: then returns
   * the cached entry if the device is offline, and undefined if the entry was deleted.
   */
  async function readSaved() {
    try {
      return await requests.readKnown()
    } catch (failure) {
      const canContinue = hasDraft || localDraft.offered.value
      if (!canContinue) throw failure
      if (isNotAccessible(failure)) return undefined
      const cachedEntry = isNetworkError(failure) ? await requests.storedKnown() : undefined
      if (!cachedEntry) throw failure
      return cachedEntry
    }
  }

  // Fill the form only now, when its kind has set up the watchers for dependent values.
  onBeforeMount(open)
  whenOnlineAgain(() => isNetworkError(failure.value) && open())
  return {
    failure,
    reopened,
    open,
    /** Waits for the initial loading, which would otherwise overwrite the draft. */
    async resumeDraft(offeredDraft: LocalDraft) {
      await opening
      await resumeFromDevice(offeredDraft)
    },
    applyTemplate,
    leaveTemplate,
  }
}
