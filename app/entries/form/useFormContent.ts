import { rights } from '@/core/org/rights.ts'
import type { IntentOrigin } from '@/core/pages/stavoraIntent.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { isNotAccessible, isNetworkError } from '@/core/requests/errors.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { Answer, Id } from '@api/common.ts'
import type { DraftRecord, DraftsAnswer, TemplateOptions } from '@api/entries/templates.ts'
import { onBeforeMount, ref, type Ref } from 'vue'
import { changeOf } from '../uploads/shownFiles.ts'
import { parseFormer, type DraftChanges } from '../drafts/draftChanges.ts'
import type { EntryFormKind, EntryID, EntryRecord, FormState, LoadedEntry, EditConflictsOf } from './entryFormKind.ts'
import { fileNamesOf } from '../drafts/formFiles.ts'
import { localDrafts, type FormContent, type LocalDraft } from '../drafts/localDrafts.ts'
import { idOf, readTemplate, type formRequests } from './formRequests.ts'
import type { Draft } from '../drafts/useDraft.ts'
import { useEditLock } from './useEditLock.ts'
import { useFormTemplate } from './useFormTemplate.ts'
import type { useLocalDraft } from '../drafts/useLocalDraft.ts'

/** Loads a draft from the server. Throws if it was sent or deleted. */
async function requireDraft(ID: Id): Promise<DraftRecord> {
  const { drafts: draftsByKind } = await ajax('templates/drafts.json').get<DraftsAnswer>()
  const allDrafts = Object.values(draftsByKind).flat()
  const draft = allDrafts.find(record => String(record.ID) === String(ID)) as DraftRecord | undefined
  if (!draft) {
    localDrafts.forgetDraft(ID)
    throw 'This no longer exists.'
  }
  return draft
}

interface FormContext<Values extends object, Entry extends EntryRecord, Requests> {
  requests: Requests
  editConflicts: EditConflictsOf<Values, Entry>
  draft: Draft
  localDraft: ReturnType<typeof useLocalDraft>
  isReady: Ref<boolean>
  /** Whether the edited entry was deleted meanwhile. */
  isGone: Ref<boolean>
  /** Prevents a pending submit from sending the form. */
  cancelSubmit: () => void
  leave: () => unknown
}

/**
 * Fills a form (see `load()`): first with the entry that is edited or copied, or for a new one with data of the
 * previous page and a template. Then with an unfinished draft, if the address names one. There are two kinds:
 *
 * | Draft         | Stored                              | Opened by                                            |
 * | ------------- | ----------------------------------- | ---------------------------------------------------- |
 * | on the device | right after each change             | `?copy=…`, or the user accepts the offer in the form |
 * | on the server | every minute, and with "Save draft" | `?draftID=…`                                         |
 *
 * If the address names both, the one on the device wins, because it is newer. It has no `content` if the server has the
 * same, and then the server's is loaded.
 *
 * Both can contain changes to an existing entry, which others may have changed since. Then only the fields that the
 * user has changed are restored, over the current version of the entry. Example: Ann changes the title, and leaves. Ben
 * changes the text. When Ann continues, the form shows her title and Ben's text, and she can save. If Ben has changed
 * the title, too, saving asks her which one to keep, because the form still counts as based on the version she knew.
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
  const { opened, quorlID, entry, template, form, files } = state
  const { requests, editConflicts, draft, localDraft, isReady, isGone, cancelSubmit, leave } = context
  const { changed, copied } = kind
  const { read } = requests
  const { fromAddress } = localDraft
  const lock = useEditLock(leave)
  /**
   * Whether the user can type at once, because the form is for a new entry. Default values are still loaded then, and
   * the form can't be sent before.
   */
  const isBlank = !changed && !copied && !opened.draftID && !opened.editTemplateID && !fromAddress
  const failure = ref<unknown>()
  /** When the resumed draft was saved, in Unix seconds. */
  const reopened = ref<number>()
  const { fillNewEntry, applyTemplate, leaveTemplate } = useFormTemplate(kind, state, {
    read,
    draft,
    cancelSubmit,
    hasStoredDraft: Boolean(fromAddress),
  })
  /** Fills the form from an entry that is copied, or from the draft of a new one. */
  async function fill(content: LoadedEntry<Entry>, source: 'copy' | 'draft', options: TemplateOptions = {}) {
    quorlID.value = content.entry.quorlID
    if (source === 'copy') entry.value = content.entry
    kind.beforeFill?.(content.entry)
    const values = await kind.valuesOf(content.entry, { source, options, replaces: false }, state)
    await form.restore(values)
    form.markSaved()
    if (source === 'draft') await files.beginDraft(content.files)
    else files.begin(content.files)
  }

  /** Loads the entry's own files. Changes to them take effect when the entry is saved. */
  function beginOwnFiles({ entry: ownEntry, files: ownFiles }: LoadedEntry<Entry>) {
    files.begin(ownFiles, { [`${kind.lockedAs}ID`]: idOf(ownEntry), dayID: ownEntry.dayID })
  }

  /** Loads the entry or template that is edited. `hasDraft` means that the user has unsaved changes to it. */
  async function openKnown(hasDraft: boolean) {
    const latest = hasDraft ? await readKnownForDraft() : await requests.readKnown()
    // If the entry was deleted, only the draft fills the form.
    if (!latest) return

    const { found, values, isLocked } = latest
    quorlID.value = found.entry.quorlID
    entry.value = found.entry
    kind.beforeFill?.(found.entry)
    form.fill(values)
    const sharedValues = Object.entries(values).filter(([name]) => !kind.isPersonal?.(found.entry, name))
    editConflicts.known.value = { ...latest, values: Object.fromEntries(sharedValues) as Partial<Values> }
    beginOwnFiles(found)
    if (!changed) return
    const lockTarget = { itemType: kind.lockedAs, itemID: idOf(found.entry), quorlID: found.entry.quorlID }
    void lock.take(lockTarget, isLocked)
  }

  /**
   * Like `requests.readKnown()`, but the user can also continue with a draft if the entry can't be loaded. Offline,
   * returns the cached entry. Returns undefined if it was deleted.
   */
  async function readKnownForDraft() {
    try {
      return await requests.readKnown()
    } catch (failure) {
      isGone.value = isNotAccessible(failure)
      if (isGone.value) return undefined
      const cachedEntry = isNetworkError(failure) ? await requests.storedKnown() : undefined
      if (!cachedEntry) throw failure
      return cachedEntry
    }
  }

  /**
   * Restores unsaved changes to an entry that others may have changed since. The base version is the one that the user
   * knew then, so the next save detects conflicts.
   */
  async function restoreChanges(values: Partial<Values>, { touched, former = {}, editVersion }: DraftChanges) {
    const { known } = editConflicts
    // If the entry was deleted, all values come from the draft. Older drafts don't say which fields have changed.
    const restoresAll = !known.value || !touched
    const changedValues = Object.entries(values).filter(([name]) => restoresAll || touched.includes(name))
    await form.restore(Object.fromEntries(changedValues) as Partial<Values>)
    if (!known.value) return

    const changedNames = changedValues.map(([name]) => name)
    // Drafts don't contain long previous values. Without them, any difference from the saved entry is a conflict.
    const isBaseUnknown = (name: string) => changedNames.includes(name) && !(name in former)
    const knownValues = Object.entries(known.value.values).filter(([name]) => !isBaseUnknown(name))
    const baseValues = { ...Object.fromEntries(knownValues), ...parseFormer(former) } as Partial<Values>
    known.value = { ...known.value, values: baseValues, editVersion: editVersion ?? known.value.editVersion }
  }

  /**
   * Replaces the default values of a new entry that have expired, since the draft may be days old. `storedTime` is in
   * Unix milliseconds.
   */
  function updateExpired(storedTime: number) {
    if (!changed) form.replace(kind.refreshDefaults?.(form.values, storedTime) ?? {})
  }

  /** Continues with a draft that is stored on the server. */
  async function openDraft(ID: Id) {
    const record = await requireDraft(ID)
    const found = await read(record.itemID)
    // If the entry was deleted, only the draft says which hotel it belonged to.
    quorlID.value ||= found.entry.quorlID
    const { options, createTime } = record
    opened.asking ??= options.asking as IntentOrigin | undefined
    leaveTemplate()
    if (options.originalTemplateID) {
      template.value = await readTemplate(options.originalTemplateID).catch(() => undefined)
    }
    if (changed) await restoreEdit(record, found)
    else await fill(found, 'draft', options)

    const { savedTime = createTime, editVersion } = found
    updateExpired(savedTime * 1000)
    draft.resume({ draftID: ID, draftItemID: record.itemID, draftVersion: editVersion }, savedTime)
    reopened.value = createTime
    const wasToBeSent = localDrafts.takeOver(ID)
    if (wasToBeSent) void localDraft.store({ isToSend: true })
  }

  /** Restores the draft of an edit over the current version of the entry. `draftContent` is its hidden entry. */
  async function restoreEdit(record: DraftRecord, draftContent: LoadedEntry<Entry>) {
    const { options, createTime } = record
    kind.beforeFill?.(draftContent.entry)
    const values = await kind.valuesOf(draftContent.entry, { source: 'draft', options, replaces: false }, state)
    const currentVersion = editConflicts.known.value?.editVersion
    // Older drafts don't contain the version that they are based on. If the entry has changed since the draft was
    // saved, 0 stands for an outdated version, so that the next save detects conflicts.
    const hasChangedSince = Number(record.draft.originalLastChange ?? 0) > createTime
    const baseVersion = options.editVersion ?? (hasChangedSince ? 0 : undefined)
    await restoreChanges(values, { ...options, editVersion: baseVersion } as DraftChanges)
    form.markSaved()
    if (!editConflicts.known.value) return files.beginDraft(draftContent.files)

    const { found: currentEntry, editVersion } = editConflicts.known.value
    beginOwnFiles(currentEntry)
    // Older drafts also lack the changed files. As long as nobody has changed the entry since, its current files are
    // those that the user knew.
    const previousNames = editVersion === currentVersion ? fileNamesOf(currentEntry.files.attachements) : []
    const draftNames = fileNamesOf(draftContent.files.attachements)
    await files.applyChange(draftContent.files, options.fileChange ?? changeOf(previousNames, draftNames))
  }

  /** Continues with a draft that is stored on this device. */
  const resumeStored = (storedDraft: LocalDraft) =>
    localDraft.resume(storedDraft, async pendingFiles => {
      const { content } = storedDraft
      opened.asking = storedDraft.asking ?? opened.asking
      // Without `content`, only the server has the draft.
      if (!content) return openDraft(storedDraft.draftID!)
      await restoreStored(storedDraft, content)
      void files.uploadApi.value.uploadAll(pendingFiles)
    })

  /** Fills the form with the content of a draft on this device. */
  async function restoreStored(storedDraft: LocalDraft, content: FormContent) {
    const { draftID, draftItemID, draftVersion, draftKey } = storedDraft
    draft.resume({ draftID, draftItemID, draftVersion, draftKey })
    kind.resume?.(storedDraft.word)
    quorlID.value = storedDraft.quorlID
    leaveTemplate()
    template.value = content.template
    opened.subject = content.subject
    files.restore(content.uploads)
    if (isGone.value) files.dropEntryFiles()

    const values = content.values as Partial<Values>
    if (changed) await restoreChanges(values, content)
    else await form.restore(values)
    updateExpired(storedDraft.time)
  }

  let opening: Promise<void> | undefined
  function open(): Promise<void> {
    opening = form.addPending(load())
    return opening
  }

  /** Fills the form. The user can type in a new one (`isBlank`) before that is complete. */
  async function load() {
    failure.value = undefined
    const { draftID } = opened
    if (draftID && localDrafts.isSent(draftID)) return void leave()
    try {
      // Don't use `await` without need, so that a new form is shown at once, without a placeholder.
      if (kind.loadRequired) await kind.loadRequired()
      isReady.value = isBlank
      // Wait for the user's permissions, since the fields and their initial values depend on them.
      await rights.ready()
      if (!isBlank) await openExisting()
      isReady.value = true
    } catch (reason) {
      failure.value = reason
      isReady.value = false
      return
    }
    if (isBlank) await fillNewEntry().catch(showMissingTemplate)
  }

  /**
   * Cancels a submit that was waiting for the selected template, so that the user notices that it is missing. They can
   * then send the form without it.
   */
  function showMissingTemplate(reason: unknown) {
    if (!opened.useTemplateID) return
    cancelSubmit()
    void errorHandler.errorMessage(reason)
  }

  /** Fills the form with an entry or a template, and then with unsaved changes to it or with another draft. */
  async function openExisting() {
    const { draftID, editTemplateID } = opened
    if (changed || editTemplateID) await openKnown(Boolean(fromAddress || draftID))
    else if (copied) await fill(await read(copied, false), 'copy')
    else if (fromAddress) await fillNewEntry()
    // The draft on this device is newer than the one on the server.
    if (fromAddress) await resumeStored(fromAddress)
    else if (draftID) await openDraft(draftID)
  }
  // Fill the form only now, when its kind has set up the watchers for dependent values.
  onBeforeMount(open)
  return {
    failure,
    reopened,
    open,
    /** Waits for the initial loading, which would otherwise overwrite the draft. */
    resumeDraft: async (storedDraft: LocalDraft) => {
      await opening
      await resumeStored(storedDraft)
    },
    applyTemplate,
    leaveTemplate,
  }
}
