import { quorls } from '@/core/house/quorls.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { FailedReply } from '@/core/requests/reply.ts'
import { sameId, ucfirst } from '@/core/text.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import type { Answer, Id } from '@api/common.ts'
import type { DraftRecord, DraftsAnswer, TemplateOptions, TemplateRecord } from '@api/templates.ts'
import { onBeforeMount, ref } from 'vue'
import { templates } from '../templates/templates.ts'
import { queuedFile } from '../uploads/queuedFile.ts'
import type { EntryFormKind, EntryName, EntryRecord, Filling, FormState, FoundEntry } from './entryFormKind.ts'
import { formCopies } from './formCopies.ts'
import { idOf, type formRequests } from './formRequests.ts'
import type { Draft } from './useDraft.ts'
import { useEditLock } from './useEditLock.ts'
import { useOthersChanges } from './useOthersChanges.ts'

async function findDraft(ID: Id): Promise<DraftRecord> {
  const { drafts } = await ajax('templates/drafts.json').get<DraftsAnswer>()
  const found = Object.values(drafts)
    .flat()
    .find(one => String(one.ID) === String(ID)) as DraftRecord | undefined
  if (!found) throw 'This draft is no longer there.'
  return found
}

const readTemplate = async (ID: Id) => (await templates.getTemplateByID(ID)).template

/** The template that new entries of a kind begin with in a hotel. */
export const usualTemplate = (kind: string | undefined, quorlID: Id) =>
  kind && (quorls.get()?.[quorlID] as Partial<Record<string, Id>> | undefined)?.[`default${ucfirst(kind)}Template`]

/** Fills a form: with the entry that is changed, with a draft, or with what a template and the way here say. */
export function useFormContent<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryName,
>(
  kind: EntryFormKind<Values, Entry, Whole, Name>,
  state: FormState<Values, Entry>,
  requests: ReturnType<typeof formRequests<Values, Entry, Whole, Name>>,
  { draft, leave, resume }: { draft: Draft; leave: () => unknown; resume?: () => unknown },
) {
  const { opened, quorlID, entry, template, form, files, editVersion } = state
  const { changed, copied } = kind
  const { read } = requests
  const others = useOthersChanges(kind, state, readAgain)
  const lock = useEditLock(leave)
  const isReady = ref(!changed && !copied && !kind.needs && !opened.draftID && !opened.editTemplateID && !resume)
  const failure = ref<unknown>()
  /** The entry was changed after the draft was kept, so the draft becomes an entry of its own. */
  const hasConflict = ref(false)
  /** Somebody has deleted the entry meanwhile. */
  const isGone = ref(false)
  /** When the draft was kept that she goes on with. */
  const reopened = ref<number>()
  /** Counts the templates that were asked for: the latest wish holds. */
  let wish = 0
  /** What the way here says is there, and a template goes over it. */
  let begun: Promise<unknown> | undefined

  async function readAgain() {
    if (changed) return { options: {}, ...(await read(changed, false)) }
    const record = await readTemplate(opened.editTemplateID!)
    template.value = record
    return { options: record.options, ...(await read(record.itemID)) }
  }

  async function fill(found: FoundEntry<Entry>, as: Filling['as'], options: TemplateOptions = {}, replaces = false) {
    const { entry: one } = found
    if (as !== 'template') quorlID.value = one.quorlID
    if (as === 'itself' || as === 'copy') entry.value = one
    const values = await kind.valuesOf(one, { as, options, replaces }, state)
    if (replaces) form.replace(values)
    else form.fill(values)
    if (as === 'template') return files.beginTemplate(found.files)
    files.begin(found.files, as === 'itself' ? { [`${kind.lockedAs}ID`]: idOf(one), dayID: one.dayID } : undefined)
  }

  async function openEntry(name: Name) {
    const found = await read(name, false)
    await fill(found, 'itself')
    others.know(found)
    const { quorlID } = found.entry
    void lock.take({ itemType: kind.lockedAs, itemID: idOf(found.entry), quorlID }, found.isLocked)
  }

  /** The entry to which belongs what she has written. It may be gone: her words are not. */
  async function openBelow(name: Name) {
    try {
      await openEntry(name)
    } catch (reason) {
      isGone.value = [403, 404].includes((reason as FailedReply).status)
      if (!isGone.value) throw reason
    }
  }

  async function openDraft(ID: Id) {
    const record = await findDraft(ID)
    const found = await read(record.itemID)
    if (changed) await openBelow(changed)
    const { originalTemplateID } = record.options
    if (originalTemplateID) template.value = await readTemplate(originalTemplateID).catch(() => undefined)
    if (changed) others.beginDraft()
    // What she wrote goes over what the entry says.
    await fill(found, 'draft', record.options)
    const { editVersion: known } = record.options
    const isLate = Number(record.draft.originalLastChange ?? 0) > record.createTime
    hasConflict.value = Boolean(changed) && (known === undefined ? isLate : !sameId(known, editVersion.value))
    draft.goOn(record, found.savedTime)
    reopened.value = record.createTime
  }

  async function fillFrom({ itemID, options }: TemplateRecord, replaces?: boolean) {
    const own = ++wish
    const found = await read(itemID)
    await begun
    if (own === wish) await fill(found, 'template', options, replaces)
  }

  /** What somebody has typed stays, unless she agreed that the template `replaces` it. */
  async function applyTemplate(record: TemplateRecord, replaces?: boolean) {
    const former = template.value
    template.value = record
    try {
      await fillFrom(record, replaces)
    } catch (reason) {
      if (template.value === record) template.value = former
      throw reason
    }
  }

  /** What it has filled in stays. */
  function leaveTemplate() {
    wish++
    template.value = undefined
  }

  async function openTemplate(ID: Id) {
    const record = await readTemplate(ID)
    template.value = record
    const found = await read(record.itemID)
    await fill(found, 'itself', record.options)
    others.know(found)
  }

  async function openNew() {
    const waiting = queuedFile.take()
    if (waiting) void files.uploadApi.value.uploadAll([waiting])
    begun = Promise.resolve(kind.begin?.(state))
    await begun
    if (opened.createTemplate) return
    const usual = kind.usualTemplate?.(form.values) ?? usualTemplate(kind.templateKind?.(), quorlID.value)
    const wanted = opened.useTemplateID ?? usual
    const record = wanted && (await readTemplate(wanted))
    // Somebody in a hurry has chosen another one.
    if (!record || wish) return
    // The hotel's own stands for nothing special.
    await (opened.useTemplateID ? applyTemplate(record) : fillFrom(record))
  }

  async function open() {
    failure.value = undefined
    if (opened.draftID && formCopies.isSent(opened.draftID)) return void leave()
    try {
      await kind.needs?.()
      if (opened.draftID) await openDraft(opened.draftID)
      else if (changed) await (resume ? openBelow(changed) : openEntry(changed))
      else if (opened.editTemplateID) await openTemplate(opened.editTemplateID)
      else if (copied) await fill(await read(copied, false), 'copy')
      else await openNew()
      await resume?.()
      isReady.value = true
    } catch (reason) {
      // A new entry can be written without its template.
      if (!isReady.value) failure.value = reason
      else if (opened.useTemplateID) void errorHandler.errorMessage(reason)
    }
  }
  // What follows from the values in this kind of form is watched by then.
  onBeforeMount(open)
  return {
    isReady,
    failure,
    hasConflict,
    isGone,
    reopened,
    open,
    openDraft,
    applyTemplate,
    leaveTemplate,
    others,
  }
}
