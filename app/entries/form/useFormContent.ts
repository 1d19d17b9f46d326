import { quorls } from '@/core/house/quorls.ts'
import { rights } from '@/core/house/rights.ts'
import type { Asking } from '@/core/pages/stavoraIntent.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { isGoneFor, isOffline } from '@/core/requests/refusal.ts'
import { sameId, ucfirst } from '@/core/text.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { Answer, Id } from '@api/common.ts'
import type { DraftRecord, DraftsAnswer, TemplateOptions, TemplateRecord } from '@api/entries/templates.ts'
import { nextTick, onBeforeMount, ref, type Ref } from 'vue'
import { queuedFile } from '../uploads/queuedFile.ts'
import { changeOf } from '../uploads/shownFiles.ts'
import { unwrite, type Begun } from '../drafts/begun.ts'
import type {
  EntryFormKind,
  EntryName,
  EntryRecord,
  Filling,
  FormState,
  FoundEntry,
  OthersOf,
} from './entryFormKind.ts'
import { namesOf } from '../drafts/formFiles.ts'
import { fromElsewhere } from './fromElsewhere.ts'
import { formCopies, type FormCopy } from '../drafts/formCopies.ts'
import { idOf, readTemplate, type formRequests } from './formRequests.ts'
import type { Draft } from '../drafts/useDraft.ts'
import { useEditLock } from './useEditLock.ts'
import type { useFormCopy } from '../drafts/useFormCopy.ts'

async function findDraft(ID: Id): Promise<DraftRecord> {
  const { drafts } = await ajax('templates/drafts.json').get<DraftsAnswer>()
  const found = Object.values(drafts)
    .flat()
    .find(one => String(one.ID) === String(ID)) as DraftRecord | undefined
  if (!found) {
    formCopies.forgetDraft(ID)
    throw 'This no longer exists.'
  }
  return found
}

/** The template that new entries of a kind begin with in a hotel. */
export const usualTemplate = (kind: string | undefined, quorlID: Id) =>
  kind && (quorls.get()?.[quorlID] as Partial<Record<string, Id>> | undefined)?.[`default${ucfirst(kind)}Template`]

interface Surroundings<Values extends object, Entry extends EntryRecord, Requests> {
  requests: Requests
  others: OthersOf<Values, Entry>
  draft: Draft
  copy: ReturnType<typeof useFormCopy>
  isReady: Ref<boolean>
  leave: () => unknown
}

/**
 * Fills a form: with the entry that is changed, with what she had left in the middle, or with what a template and the way
 * here say.
 */
export function useFormContent<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryName,
>(
  kind: EntryFormKind<Values, Entry, Whole, Name>,
  state: FormState<Values, Entry>,
  at: Surroundings<Values, Entry, ReturnType<typeof formRequests<Values, Entry, Whole, Name>>>,
) {
  const { opened, quorlID, entry, template, form, files } = state
  const { requests, others, draft, copy, isReady, leave } = at
  const { changed, copied } = kind
  const { read } = requests
  const { wanted } = copy
  const lock = useEditLock(leave)
  /** One can write into it at once. What fills it comes meanwhile, and nothing is sent before. */
  const isBlank = !changed && !copied && !opened.draftID && !opened.editTemplateID && !wanted
  isReady.value = isBlank && !kind.needs
  const failure = ref<unknown>()
  /** Somebody has deleted the entry meanwhile. */
  const isGone = ref(false)
  /** When the draft was kept that she goes on with. */
  const reopened = ref<number>()
  /** Counts the templates that were asked for: the latest wish holds. */
  let wish = 0
  /** What the way here says is there, and a template goes over it. */
  let begun: Promise<unknown> | undefined

  async function fill(found: FoundEntry<Entry>, as: Filling['as'], options: TemplateOptions = {}, replaces = false) {
    const { entry: one } = found
    if (as !== 'template') quorlID.value = one.quorlID
    if (as === 'copy') entry.value = one
    kind.begins?.(one)
    const values = await kind.valuesOf(one, { as, options, replaces }, state)
    if (as === 'template') {
      const own = sameId(one.quorlID, quorlID.value) ? values : fromElsewhere(values, quorlID.value)
      const put = replaces ? form.replace : form.fill
      const taken = put(own)
      // What follows from some of these values, as from a type, goes over none of them.
      await nextTick()
      put(taken)
      // Neither a draft nor a template that is just being saved loses the files from under it.
      return draft.inTurn(() => files.beginTemplate(found.files))
    }
    await form.restore(values)
    form.settle()
    if (as === 'draft') await files.beginDraft(found.files)
    else files.begin(found.files)
  }

  /** What is changed about them counts with the save. */
  const beginOwnFiles = ({ entry: one, files: own }: FoundEntry<Entry>) =>
    files.begin(own, { [`${kind.lockedAs}ID`]: idOf(one), dayID: one.dayID })

  /**
   * The entry or the template itself. What she has written over an entry opens also where that is gone, and without a
   * connection: then by what the device knows of it.
   */
  async function openKnown(hasWords: boolean) {
    const latest = await requests.readKnown().catch(async reason => {
      isGone.value = hasWords && isGoneFor(reason)
      if (isGone.value) return undefined
      const stored = hasWords && isOffline(reason) && (await requests.storedKnown())
      if (!stored) throw reason
      return stored
    })
    if (!latest) return
    const { found, values, isLocked } = latest
    quorlID.value = found.entry.quorlID
    entry.value = found.entry
    kind.begins?.(found.entry)
    form.fill(values)
    const shared = Object.entries(values).filter(([name]) => !kind.isHers?.(found.entry, name))
    others.known.value = { ...latest, values: Object.fromEntries(shared) as Partial<Values> }
    beginOwnFiles(found)
    if (!changed) return
    const place = { itemType: kind.lockedAs, itemID: idOf(found.entry), quorlID: found.entry.quorlID }
    void lock.take(place, isLocked)
  }

  /**
   * She goes on with changes to an entry that others may have changed since: she knows of it what she knew then, and the next
   * save asks.
   */
  async function goOnWith(values: Partial<Values>, { touched, former = {}, editVersion }: Begun) {
    const { known } = others
    // Of an entry that is gone, hers is all there is.
    const own = Object.entries(values).filter(([name]) => !known.value || !touched || touched.includes(name))
    await form.restore(Object.fromEntries(own) as Partial<Values>)
    if (!known.value) return
    const isUnknown = (name: string) => own.some(([one]) => one === name) && !(name in former)
    const rest = Object.entries(known.value.values).filter(([name]) => !isUnknown(name))
    const before = { ...Object.fromEntries(rest), ...unwrite(former) } as Partial<Values>
    known.value = { ...known.value, values: before, editVersion: editVersion ?? known.value.editVersion }
  }

  /** It may have waited for days, for a connection or for her. */
  const renew = (time: number) => changed || form.replace(kind.renewed?.(form.values, time) ?? {})

  async function openDraft(ID: Id) {
    const record = await findDraft(ID)
    const found = await read(record.itemID)
    // Of an entry that is gone, only the draft still says in which hotel it was.
    quorlID.value ||= found.entry.quorlID
    const { options, createTime } = record
    opened.asking ??= options.asking as Asking | undefined
    leaveTemplate()
    if (options.originalTemplateID) {
      template.value = await readTemplate(options.originalTemplateID).catch(() => undefined)
    }
    if (changed) {
      kind.begins?.(found.entry)
      // Older drafts don't say what they were written over, only whether it has changed.
      const isLate = Number(record.draft.originalLastChange ?? 0) > createTime
      const values = await kind.valuesOf(found.entry, { as: 'draft', options, replaces: false }, state)
      const latest = others.known.value?.editVersion
      await goOnWith(values, { ...options, editVersion: options.editVersion ?? (isLate ? 0 : undefined) } as Begun)
      form.settle()
      if (others.known.value) {
        const { found: own, editVersion } = others.known.value
        beginOwnFiles(own)
        // Nor what she has made of its files: these were there then, as long as nobody has changed it.
        const former = editVersion === latest ? namesOf(own.files.attachements) : []
        await files.goOnWith(found.files, options.fileChange ?? changeOf(former, namesOf(found.files.attachements)))
      } else await files.beginDraft(found.files)
    } else await fill(found, 'draft', options)
    const { savedTime = createTime, editVersion } = found
    renew(savedTime * 1000)
    draft.goOn({ draftID: ID, draftItemID: record.itemID, draftVersion: editVersion }, savedTime)
    reopened.value = createTime
    if (formCopies.takeOver(ID)) void copy.store({ isToSend: true })
  }

  /** With what she had left in the middle. */
  const goOn = (former: FormCopy) =>
    copy.take(former, async waiting => {
      const { draftID, draftItemID, draftVersion, draftKey, content, asking } = former
      opened.asking = asking ?? opened.asking
      // The server has all of it.
      if (!content) return openDraft(draftID!)
      draft.goOn({ draftID, draftItemID, draftVersion, draftKey })
      kind.resume?.(former.word)
      quorlID.value = former.quorlID
      leaveTemplate()
      template.value = content.template
      opened.subject = content.subject
      files.goOn(content.uploads)
      if (isGone.value) files.entryIsGone()
      const values = content.values as Partial<Values>
      await (changed ? goOnWith(values, content) : form.restore(values))
      renew(former.time)
      void files.uploadApi.value.uploadAll(waiting)
    })

  async function fillFrom({ itemID, options }: TemplateRecord, replaces?: boolean) {
    const own = ++wish
    const found = await read(itemID)
    await begun
    if (own === wish) await fill(found, 'template', options, replaces)
  }

  /** The last one that she has chosen couldn't be had. */
  let isTemplateMissing = false

  /** What somebody has typed stays, unless she agreed that the template `replaces` it. */
  async function applyTemplate(record: TemplateRecord, replaces?: boolean) {
    const former = template.value
    template.value = record
    isTemplateMissing = false
    try {
      await form.awaits(fillFrom(record, replaces))
    } catch (reason) {
      if (template.value === record) {
        template.value = former
        isTemplateMissing = true
      }
      throw reason
    }
  }

  /** What it has filled in stays. */
  function leaveTemplate() {
    wish++
    template.value = undefined
  }

  /** Where that fails, she sees that they are missing, and the new entry leads to them. */
  async function bringPhotos() {
    const { photosIn, photos = [] } = opened
    void files.uploadApi.value.uploadAll(photos)
    if (!photosIn) return
    await files.uploadApi.value.addCopies(photosIn).catch(() => undefined)
    files.settle()
  }

  async function openNew() {
    const waiting = queuedFile.take()
    if (waiting) void files.uploadApi.value.uploadAll([waiting])
    begun = Promise.all([kind.begin?.(state), bringPhotos()])
    await begun
    if (opened.createTemplate || wanted) return
    const usual = kind.usualTemplate?.(form.values) ?? usualTemplate(kind.templateKind?.(), quorlID.value)
    const templateID = opened.useTemplateID ?? usual
    const record = templateID && (await readTemplate(templateID))
    // Somebody in a hurry has chosen another one.
    if (!record || wish) return
    // The hotel's own stands for nothing special.
    await (opened.useTemplateID ? applyTemplate(record) : fillFrom(record))
  }

  let opening: Promise<void> | undefined
  const open = () => (opening = form.awaits(fillIt()))

  async function fillIt() {
    failure.value = undefined
    const { draftID, editTemplateID } = opened
    if (draftID && formCopies.isSent(draftID)) return void leave()
    try {
      await kind.needs?.()
      isReady.value = isBlank
      // What she may do decides on what it asks and begins with.
      await rights.ready().catch(reason => {
        isReady.value = false
        throw reason
      })
      if (changed || editTemplateID) await openKnown(Boolean(wanted || draftID))
      else if (copied) await fill(await read(copied, false), 'copy')
      else if (wanted || !draftID) await openNew()
      // What the device has is newer than the draft.
      if (wanted) await goOn(wanted)
      else if (draftID) await openDraft(draftID)
      isReady.value = true
    } catch (reason) {
      // A new entry can be written without its template.
      if (!isReady.value) failure.value = reason
      else if (opened.useTemplateID) {
        isTemplateMissing = true
        void errorHandler.errorMessage(reason)
      }
    }
  }
  // What follows from the values in this kind of form is watched by then.
  onBeforeMount(open)
  return {
    failure,
    isGone,
    reopened,
    open,
    /** What is still on its way, such as types, would go over her words. */
    goOn: async (former: FormCopy) => {
      await opening
      await goOn(former)
    },
    applyTemplate,
    leaveTemplate,
    /** Waits until all is there that belongs into it. Tells whether the template is that she has chosen. */
    async isWhole(): Promise<boolean> {
      isTemplateMissing = false
      await form.whenFilled()
      return !isTemplateMissing
    },
  }
}
