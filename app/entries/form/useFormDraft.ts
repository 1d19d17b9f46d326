import type { IntentOrigin } from '@/core/pages/stavoraIntent.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { Answer, Id } from '@api/common.ts'
import type { DraftRecord, DraftsAnswer } from '@api/entries/templates.ts'
import { ref } from 'vue'
import { baseVersionOf, changedValuesIn, changesInDraft, type DraftChanges } from '../drafts/draftChanges.ts'
import { localDrafts, type FormContent, type LocalDraft } from '../drafts/localDrafts.ts'
import type { Draft } from '../drafts/useDraft.ts'
import type { useLocalDraft } from '../drafts/useLocalDraft.ts'
import type {
  EditConflictsOf,
  EntryFormKind,
  EntryID,
  EntryRecord,
  FormState,
  KnownEntry,
  LoadedEntry,
} from './entryFormKind.ts'
import { fileSubjectOf, readTemplate, type formRequests } from './formRequests.ts'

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

interface DraftContext<Values extends object, Entry extends EntryRecord, Requests> {
  requests: Requests
  editConflicts: EditConflictsOf<Values, Entry>
  draft: Draft
  localDraft: ReturnType<typeof useLocalDraft>
  leaveTemplate: () => void
}

/**
 * Continues with an unfinished draft. What it restores depends on the form:
 *
 * | The form                        | Restored                                                       |
 * | ------------------------------- | -------------------------------------------------------------- |
 * | creates an entry                | everything                                                     |
 * | edits an entry                  | the fields that the user has changed, over the current version |
 * | edits an entry that was deleted | everything, because it will be saved as a new entry            |
 *
 * Example of an edit: Ann changes the title, and leaves. Ben changes the text. When Ann continues, the form shows her
 * title and Ben's text, and she can save. If Ben has changed the title, too, saving asks her which one to keep, because
 * the form still counts as based on the version she knew.
 */
export function useFormDraft<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryID,
>(
  kind: EntryFormKind<Values, Entry, Whole, Name>,
  state: FormState<Values, Entry>,
  context: DraftContext<Values, Entry, ReturnType<typeof formRequests<Values, Entry, Whole, Name>>>,
) {
  const { opened, quorlID, template, form, files } = state
  const { requests, editConflicts, draft, localDraft, leaveTemplate } = context
  /** The entry that the form edits. Undefined if the form creates one, or if the edited one was deleted. */
  const { known } = editConflicts
  /** When the resumed draft was created, in Unix seconds. Undefined if it wasn't loaded from the server. */
  const reopened = ref<number>()

  /** Continues with a draft that is stored on this device. */
  function resumeFromDevice(storedDraft: LocalDraft) {
    return localDraft.resume(storedDraft, async pendingFiles => {
      const { content, draftID, asking } = storedDraft
      if (asking) opened.asking = asking
      // Without `content`, only the server has the draft.
      if (!content) return resumeFromServer(draftID!)
      await restoreFromDevice(storedDraft, content)
      void files.uploadApi.value.uploadAll(pendingFiles)
    })
  }

  /** Fills the form with the content of a draft on this device. */
  async function restoreFromDevice(storedDraft: LocalDraft, content: FormContent) {
    const { draftID, draftItemID, draftVersion, draftKey } = storedDraft
    draft.resume({ draftID, draftItemID, draftVersion, draftKey })
    kind.resume?.(storedDraft.word)
    quorlID.value = storedDraft.quorlID
    leaveTemplate()
    template.value = content.template
    opened.subject = content.subject
    files.restore(content.uploads)
    const isEntryDeleted = kind.changed && !known.value
    if (isEntryDeleted) files.dropEntryFiles()

    const values = content.values as Partial<Values>
    if (known.value) await restoreChanges(known.value, values, content)
    else await form.restore(values, content.touched)
    updateExpired(storedDraft.time)
  }

  /** Continues with a draft that is stored on the server. */
  async function resumeFromServer(draftID: Id) {
    const record = await requireDraft(draftID)
    const { itemID, options, createTime } = record
    const content = await requests.read(itemID)
    opened.asking ??= options.asking as IntentOrigin | undefined
    leaveTemplate()
    if (options.originalTemplateID) {
      template.value = await readTemplate(options.originalTemplateID).catch(() => undefined)
    }
    if (known.value) await restoreEdit(known.value, record, content)
    else await restoreNew(record, content)

    const { savedTime = createTime, editVersion } = content
    updateExpired(savedTime * 1000)
    draft.resume({ draftID, draftItemID: itemID, draftVersion: editVersion }, savedTime)
    reopened.value = createTime
    const wasToBeSent = localDrafts.takeOver(draftID)
    if (wasToBeSent) void localDraft.store({ isToSend: true })
  }

  /** Fills the form of a new entry with the content of a draft on the server. */
  async function restoreNew({ options }: DraftRecord, content: LoadedEntry<Entry>) {
    quorlID.value = content.entry.quorlID
    await form.restore(await valuesOfDraft(content.entry, options), options.touched)
    form.markSaved()
    await files.beginDraft(content.files)
  }

  /** Applies the changes in a draft on the server to the entry that the form edits. */
  async function restoreEdit(saved: KnownEntry<Values, Entry>, record: DraftRecord, content: LoadedEntry<Entry>) {
    const changes = changesInDraft(record, content.files, saved)
    await restoreChanges(saved, await valuesOfDraft(content.entry, record.options), changes)
    form.markSaved()
    files.begin(saved.found.files, fileSubjectOf(kind, saved.found.entry))
    await files.applyChange(content.files, changes.fileChange)
  }

  /** Converts the hidden entry of a draft to values. */
  function valuesOfDraft(hiddenEntry: Entry, options: DraftRecord['options']) {
    kind.beforeFill?.(hiddenEntry)
    return kind.valuesOf(hiddenEntry, { source: 'draft', options, replaces: false }, state)
  }

  /**
   * Restores the values that the user has changed. The form is then based on the version that the user knew, so that
   * saving detects conflicts.
   */
  async function restoreChanges(saved: KnownEntry<Values, Entry>, values: Partial<Values>, changes: DraftChanges) {
    const changedValues = changedValuesIn(values, changes)
    await form.restore(changedValues)
    known.value = baseVersionOf(saved, changedValues, changes)
  }

  /**
   * Replaces the default values of a new entry that have expired, since the draft may be days old. `storedTime` is in
   * Unix milliseconds.
   */
  function updateExpired(storedTime: number) {
    if (!kind.changed) form.replace(kind.refreshDefaults?.(form.values, storedTime) ?? {})
  }

  return { reopened, resumeFromDevice, resumeFromServer }
}
