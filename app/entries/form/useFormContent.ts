import { ajax } from '@/core/ajax.ts'
import { quorls } from '@/core/quorls.ts'
import { ucfirst } from '@/core/text.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import type { Id } from '@api/common.ts'
import type { DraftRecord, DraftsAnswer, TemplateRecord } from '@api/templates.ts'
import { ref, type Ref } from 'vue'
import { templates } from '../templates/templates.ts'
import type { FormOpening } from './formOpening.ts'
import type { Draft } from './useDraft.ts'

/** What a hidden entry is to the form: a draft to go on with, what a new entry begins with, or what is changed itself. */
export type ContentRole = 'draft' | 'template' | 'itself'

interface ContentSteps<Content> {
  opened: FormOpening
  /** It changes an entry that is there. */
  isChange: boolean
  /** The word for its templates; nothing for kinds without any. */
  kind: () => string | undefined
  quorlID: () => Id
  /** What new entries begin with, where the hotel's own template isn't meant. */
  usualTemplate?: () => Id | undefined
  template: Ref<TemplateRecord | undefined>
  draft: Draft
  /** Before anything else fills a new form: what the way here says. */
  begin?: () => unknown
  /** Fills the form with the entry that is changed. */
  openEntry: () => Promise<unknown>
  /** Reads the hidden entry of a draft or template ... */
  read: (itemID: Id) => Promise<Content>
  /** ... and fills the form with it. */
  fill: (content: Content, role: ContentRole, record: TemplateRecord) => unknown
  /** When it was saved last, in unix seconds. */
  savedTime?: (content: Content) => number | undefined
}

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
export function useFormContent<Content>(steps: ContentSteps<Content>) {
  const { opened, isChange, template, draft, read, fill } = steps
  const isReady = ref(!isChange && !opened.draftID && !opened.editTemplateID)
  const failure = ref<unknown>()
  /** The entry was changed after the draft was kept, so the draft becomes an entry of its own. */
  const hasConflict = ref(false)
  /** When the draft was kept that she goes on with. */
  const reopened = ref<number>()
  /** Counts the templates that were asked for: the latest wish holds. */
  let wish = 0
  /** What the way here says is there, and a template goes over it. */
  let begun: Promise<unknown> | undefined

  async function openDraft(ID: Id) {
    const record = await findDraft(ID)
    const content = await read(record.itemID)
    if (isChange) await steps.openEntry()
    const { originalTemplateID } = record.options
    if (originalTemplateID) template.value = await readTemplate(originalTemplateID).catch(() => undefined)
    // What she wrote goes over what the entry says.
    await fill(content, 'draft', record)
    hasConflict.value = isChange && Number(record.draft.originalLastChange ?? 0) > record.createTime
    draft.goOn(record, steps.savedTime?.(content))
    reopened.value = record.createTime
  }

  async function fillFrom(record: TemplateRecord) {
    const own = ++wish
    const content = await read(record.itemID)
    await begun
    if (own === wish) await fill(content, 'template', record)
  }

  async function applyTemplate(record: TemplateRecord) {
    const former = template.value
    template.value = record
    try {
      await fillFrom(record)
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
    const content = await read(record.itemID)
    template.value = record
    await fill(content, 'itself', record)
  }

  async function openNew() {
    begun = Promise.resolve(steps.begin?.())
    await begun
    if (opened.createTemplate) return
    const usual = steps.usualTemplate?.() ?? usualTemplate(steps.kind(), steps.quorlID())
    const wanted = opened.useTemplateID ?? usual
    const record = wanted && (await readTemplate(wanted))
    // Somebody in a hurry has chosen another one.
    if (!record || wish) return
    // The hotel's own stands for nothing special.
    await (opened.useTemplateID ? applyTemplate(record) : fillFrom(record))
  }

  async function open() {
    failure.value = undefined
    try {
      if (opened.draftID) await openDraft(opened.draftID)
      else if (isChange) await steps.openEntry()
      else if (opened.editTemplateID) await openTemplate(opened.editTemplateID)
      else await openNew()
      isReady.value = true
    } catch (reason) {
      // A new entry can be written without its template.
      if (!isReady.value) failure.value = reason
      else if (opened.useTemplateID) void errorHandler.errorMessage(reason)
    }
  }
  void open()
  return { isReady, failure, hasConflict, reopened, open, applyTemplate, leaveTemplate }
}
