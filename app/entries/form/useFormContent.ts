import { quorls } from '@/core/org/quorls.ts'
import { rights } from '@/core/org/rights.ts'
import type { IntentOrigin } from '@/core/pages/stavoraIntent.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { isNotAccessible, isNetworkError } from '@/core/requests/errors.ts'
import { sameId, ucfirst } from '@/core/text.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { isEmpty } from '@/ui/forms/formFields.ts'
import type { Answer, Id } from '@api/common.ts'
import type { DraftRecord, DraftsAnswer, TemplateOptions, TemplateRecord } from '@api/entries/templates.ts'
import { nextTick, onBeforeMount, ref, type Ref } from 'vue'
import { queuedFile } from '../uploads/photoForForm.ts'
import { changeOf } from '../uploads/shownFiles.ts'
import { parseFormer, type DraftChanges } from '../drafts/draftChanges.ts'
import type {
  EntryFormKind,
  EntryID,
  EntryRecord,
  FillOptions,
  FormState,
  LoadedEntry,
  EditConflictsOf,
} from './entryFormKind.ts'
import { fileNamesOf } from '../drafts/formFiles.ts'
import { adaptToHotel } from './adaptToHotel.ts'
import { localDrafts, type LocalDraft } from '../drafts/localDrafts.ts'
import { idOf, readTemplate, type formRequests } from './formRequests.ts'
import type { Draft } from '../drafts/useDraft.ts'
import { useEditLock } from './useEditLock.ts'
import type { useLocalDraft } from '../drafts/useLocalDraft.ts'

async function findDraft(ID: Id): Promise<DraftRecord> {
  const { drafts } = await ajax('templates/drafts.json').get<DraftsAnswer>()
  const found = Object.values(drafts)
    .flat()
    .find(one => String(one.ID) === String(ID)) as DraftRecord | undefined
  if (!found) {
    localDrafts.forgetDraft(ID)
    throw 'This no longer exists.'
  }
  return found
}

/** Returns the ID of the hotel's default template for new entries of this kind. */
export const hotelTemplateID = (kind: string | undefined, quorlID: Id) =>
  kind && (quorls.get()?.[quorlID] as Partial<Record<string, Id>> | undefined)?.[`default${ucfirst(kind)}Template`]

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
  const { requests, editConflicts, draft, localDraft, isReady, cancelSubmit, leave } = context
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
  /** Whether the edited entry was deleted meanwhile. */
  const isGone = ref(false)
  /** When the resumed draft was saved, in Unix seconds. */
  const reopened = ref<number>()
  /** Counts the requested templates, since only the last one may fill the form. */
  let templateRequests = 0
  /** Initial data from the previous page, which a template may overwrite. */
  let initialData: Promise<unknown> | undefined
  /** The part of it that a template may replace, but not clear. */
  let initialValues: Partial<Values> = {}

  async function fill(
    found: LoadedEntry<Entry>,
    as: FillOptions['as'],
    options: TemplateOptions = {},
    replaces = false,
  ) {
    const { entry: one } = found
    if (as !== 'template') quorlID.value = one.quorlID
    if (as === 'copy') entry.value = one
    kind.beforeFill?.(one)
    const values = await kind.valuesOf(one, { as, options, replaces }, state)
    if (as === 'template') {
      const adapted = sameId(one.quorlID, quorlID.value) ? values : adaptToHotel(values, quorlID.value)
      const kept = Object.entries(initialValues).filter(([name]) => isEmpty(adapted[name as keyof Values]))
      const put = replaces ? form.replace : form.fill
      const applied = put({ ...adapted, ...Object.fromEntries(kept) })
      // Some values, such as the type, reset others. So apply the template's values again.
      await nextTick()
      put(applied)
      // Wait until a draft or template has been saved, since its files must not change meanwhile.
      return draft.enqueue(() => files.beginTemplate(found.files))
    }
    await form.restore(values)
    form.markSaved()
    if (as === 'draft') await files.beginDraft(found.files)
    else files.begin(found.files)
  }

  /** Loads the entry's own files. Changes to them take effect when the entry is saved. */
  const beginOwnFiles = ({ entry: one, files: own }: LoadedEntry<Entry>) =>
    files.begin(own, { [`${kind.lockedAs}ID`]: idOf(one), dayID: one.dayID })

  /**
   * Loads the entry or template that is edited. If the user has unsaved changes (`hasDraft`), this also works for a
   * deleted entry, and offline with the cached one.
   */
  async function openKnown(hasDraft: boolean) {
    const latest = await requests.readKnown().catch(async reason => {
      isGone.value = hasDraft && isNotAccessible(reason)
      if (isGone.value) return undefined
      const stored = hasDraft && isNetworkError(reason) && (await requests.storedKnown())
      if (!stored) throw reason
      return stored
    })
    if (!latest) return
    const { found, values, isLocked } = latest
    quorlID.value = found.entry.quorlID
    entry.value = found.entry
    kind.beforeFill?.(found.entry)
    form.fill(values)
    const shared = Object.entries(values).filter(([name]) => !kind.isPersonal?.(found.entry, name))
    editConflicts.known.value = { ...latest, values: Object.fromEntries(shared) as Partial<Values> }
    beginOwnFiles(found)
    if (!changed) return
    const lockTarget = { itemType: kind.lockedAs, itemID: idOf(found.entry), quorlID: found.entry.quorlID }
    void lock.take(lockTarget, isLocked)
  }

  /**
   * Restores unsaved changes to an entry that others may have changed since. The base version is the one that the user
   * knew then, so the next save detects conflicts.
   */
  async function restoreChanges(values: Partial<Values>, { touched, former = {}, editVersion }: DraftChanges) {
    const { known } = editConflicts
    // If the entry was deleted, all values come from the draft.
    const changedValues = Object.entries(values).filter(([name]) => !known.value || !touched || touched.includes(name))
    await form.restore(Object.fromEntries(changedValues) as Partial<Values>)
    if (!known.value) return
    // Drafts don't contain long previous values. Without them, any difference from the saved entry is a conflict.
    const isUnknown = (name: string) => changedValues.some(([one]) => one === name) && !(name in former)
    const rest = Object.entries(known.value.values).filter(([name]) => !isUnknown(name))
    const before = { ...Object.fromEntries(rest), ...parseFormer(former) } as Partial<Values>
    known.value = { ...known.value, values: before, editVersion: editVersion ?? known.value.editVersion }
  }

  /** Replaces default values that have expired, since the draft may be days old. */
  const updateExpired = (time: number) => changed || form.replace(kind.refreshDefaults?.(form.values, time) ?? {})

  async function openDraft(ID: Id) {
    const record = await findDraft(ID)
    const found = await read(record.itemID)
    // If the entry was deleted, only the draft says which hotel it belonged to.
    quorlID.value ||= found.entry.quorlID
    const { options, createTime } = record
    opened.asking ??= options.asking as IntentOrigin | undefined
    leaveTemplate()
    if (options.originalTemplateID) {
      template.value = await readTemplate(options.originalTemplateID).catch(() => undefined)
    }
    if (changed) {
      kind.beforeFill?.(found.entry)
      // Older drafts don't contain the version that they are based on. If the entry has changed since the draft was
      // saved, 0 stands for an outdated version, so that the next save detects conflicts.
      const isLate = Number(record.draft.originalLastChange ?? 0) > createTime
      const values = await kind.valuesOf(found.entry, { as: 'draft', options, replaces: false }, state)
      const latest = editConflicts.known.value?.editVersion
      await restoreChanges(values, {
        ...options,
        editVersion: options.editVersion ?? (isLate ? 0 : undefined),
      } as DraftChanges)
      form.markSaved()
      if (editConflicts.known.value) {
        const { found: own, editVersion } = editConflicts.known.value
        beginOwnFiles(own)
        // Older drafts also lack the changed files. As long as nobody has changed the entry since, its current files
        // are those that the user knew.
        const previousNames = editVersion === latest ? fileNamesOf(own.files.attachements) : []
        await files.applyChange(
          found.files,
          options.fileChange ?? changeOf(previousNames, fileNamesOf(found.files.attachements)),
        )
      } else await files.beginDraft(found.files)
    } else await fill(found, 'draft', options)
    const { savedTime = createTime, editVersion } = found
    updateExpired(savedTime * 1000)
    draft.resume({ draftID: ID, draftItemID: record.itemID, draftVersion: editVersion }, savedTime)
    reopened.value = createTime
    if (localDrafts.takeOver(ID)) void localDraft.store({ isToSend: true })
  }

  /** Continues with a draft that is stored on this device. */
  const resumeStored = (storedDraft: LocalDraft) =>
    localDraft.resume(storedDraft, async waiting => {
      const { draftID, draftItemID, draftVersion, draftKey, content, asking } = storedDraft
      opened.asking = asking ?? opened.asking
      // Without `content`, only the server has the draft.
      if (!content) return openDraft(draftID!)
      draft.resume({ draftID, draftItemID, draftVersion, draftKey })
      kind.resume?.(storedDraft.word)
      quorlID.value = storedDraft.quorlID
      leaveTemplate()
      template.value = content.template
      opened.subject = content.subject
      files.restore(content.uploads)
      if (isGone.value) files.dropEntryFiles()
      const values = content.values as Partial<Values>
      await (changed ? restoreChanges(values, content) : form.restore(values))
      updateExpired(storedDraft.time)
      void files.uploadApi.value.uploadAll(waiting)
    })

  async function fillFrom({ itemID, options }: TemplateRecord, replaces?: boolean) {
    const requestNumber = ++templateRequests
    const found = await read(itemID)
    await initialData
    if (requestNumber === templateRequests) await fill(found, 'template', options, replaces)
  }

  /**
   * Fills the form from a template. Keeps what the user has typed, unless they agreed that the template `replaces` it.
   */
  async function applyTemplate(record: TemplateRecord, replaces?: boolean) {
    const previous = template.value
    template.value = record
    try {
      await form.addPending(fillFrom(record, replaces))
    } catch (reason) {
      if (template.value === record) {
        template.value = previous
        cancelSubmit()
      }
      throw reason
    }
  }

  /** Deselects the template, but keeps the content that came from it. */
  function leaveTemplate() {
    templateRequests++
    template.value = undefined
  }

  /**
   * Attaches the photos from the previous page. If copying them fails, the user sees that they are missing, and the new
   * entry links to the original.
   */
  async function addPhotos() {
    const { photosIn, photos = [] } = opened
    void files.uploadApi.value.uploadAll(photos)
    if (!photosIn) return
    await files.uploadApi.value.addCopies(photosIn).catch(() => undefined)
    files.markSaved()
  }

  async function openNew() {
    const queuedPhoto = queuedFile.take()
    if (queuedPhoto) void files.uploadApi.value.uploadAll([queuedPhoto])
    initialData = Promise.all([kind.fillNew?.(state), addPhotos()]).then(([values]) => (initialValues = values ?? {}))
    await initialData
    if (opened.createTemplate || fromAddress) return
    const defaultID = kind.defaultTemplate?.(form.values) ?? hotelTemplateID(kind.templateKind?.(), quorlID.value)
    const templateID = opened.useTemplateID ?? defaultID
    const record = templateID && (await readTemplate(templateID))
    // Stop if the user has chosen another template meanwhile.
    if (!record || templateRequests) return
    // Show only a template that the user has chosen as selected. The hotel's default template just fills in the form.
    await (opened.useTemplateID ? applyTemplate(record) : fillFrom(record))
  }

  let opening: Promise<void> | undefined
  const open = () => (opening = form.addPending(load()))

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
    if (isBlank) await openNew().catch(showMissingTemplate)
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

  async function openExisting() {
    const { draftID, editTemplateID } = opened
    if (changed || editTemplateID) await openKnown(Boolean(fromAddress || draftID))
    else if (copied) await fill(await read(copied, false), 'copy')
    else if (fromAddress) await openNew()
    // The draft on this device is newer than the one on the server.
    if (fromAddress) await resumeStored(fromAddress)
    else if (draftID) await openDraft(draftID)
  }
  // Fill the form only now, when its kind has set up the watchers for dependent values.
  onBeforeMount(open)
  return {
    failure,
    isGone,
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
