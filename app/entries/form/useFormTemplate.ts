import { quorls } from '@/core/org/quorls.ts'
import { sameId, ucfirst } from '@/core/text.ts'
import { isEmpty } from '@/ui/forms/formFields.ts'
import type { Answer, Id } from '@api/common.ts'
import type { TemplateOptions, TemplateRecord } from '@api/entries/templates.ts'
import { nextTick } from 'vue'
import type { Draft } from '../drafts/useDraft.ts'
import { queuedFile } from '../uploads/photoForForm.ts'
import { adaptToHotel } from './adaptToHotel.ts'
import type { EntryFormKind, EntryID, EntryRecord, FormState, LoadedEntry } from './entryFormKind.ts'
import { readTemplate } from './formRequests.ts'

/** Returns the ID of the hotel's default template for new entries of this kind. */
export function hotelTemplateID(kind: string | undefined, quorlID: Id): Id | undefined {
  if (!kind) return undefined
  const hotel = quorls.get()?.[quorlID] as Partial<Record<string, Id>> | undefined
  // Such as `defaultNewsTemplate`.
  return hotel?.[`default${ucfirst(kind)}Template`]
}

interface TemplateContext<Entry extends EntryRecord> {
  /** Loads the hidden entry with the content of a template. */
  read: (itemID: Id) => Promise<LoadedEntry<Entry>>
  draft: Draft
  /** Prevents a pending submit from sending the form. */
  cancelSubmit: () => void
}

/**
 * Fills the form of a new entry: first with data of the previous page, and then from a template. The user can select
 * another template later.
 */
export function useFormTemplate<
  Values extends object,
  Entry extends EntryRecord,
  Whole extends Answer,
  Name extends EntryID,
>(
  kind: EntryFormKind<Values, Entry, Whole, Name>,
  state: FormState<Values, Entry>,
  { read, draft, cancelSubmit }: TemplateContext<Entry>,
) {
  const { opened, quorlID, template, form, files } = state
  /** Counts the requested templates, since only the last one may fill the form. */
  let templateRequests = 0
  /** Initial data from the previous page, which a template may overwrite. */
  let initialData: Promise<unknown> | undefined
  /** The part of it that a template may replace, but not clear. */
  let initialValues: Partial<Values> = {}

  /** Fills the form from a template. `replaces` means that its values overwrite what the user has typed. */
  async function fillFromTemplate(content: LoadedEntry<Entry>, options: TemplateOptions, replaces: boolean) {
    kind.beforeFill?.(content.entry)
    const values = await kind.valuesOf(content.entry, { source: 'template', options, replaces }, state)
    const isFromThisHotel = sameId(content.entry.quorlID, quorlID.value)
    const adaptedValues = isFromThisHotel ? values : adaptToHotel(values, quorlID.value)
    // The template may replace initial values, but not clear them.
    const keptValues = Object.entries(initialValues).filter(([name]) => isEmpty(adaptedValues[name as keyof Values]))

    const setValues = replaces ? form.replace : form.fill
    const appliedValues = setValues({ ...adaptedValues, ...Object.fromEntries(keptValues) })
    // Some values, such as the type, reset others. So apply the template's values again.
    await nextTick()
    setValues(appliedValues)
    // Wait until a draft or template has been saved, since its files must not change meanwhile.
    await draft.enqueue(() => files.beginTemplate(content.files))
  }

  /** Loads a template, and fills the form with it unless another one was requested meanwhile. */
  async function loadTemplate({ itemID, options }: TemplateRecord, { replaces = false } = {}) {
    const requestNumber = ++templateRequests
    const found = await read(itemID)
    await initialData
    if (requestNumber === templateRequests) await fillFromTemplate(found, options, replaces)
  }

  /**
   * Fills the form from a template. Keeps what the user has typed, unless they agreed that the template `replaces` it.
   */
  async function applyTemplate(record: TemplateRecord, { replaces = false } = {}) {
    const previousTemplate = template.value
    template.value = record
    try {
      await form.addPending(loadTemplate(record, { replaces }))
    } catch (failure) {
      const isStillSelected = template.value === record
      if (isStillSelected) {
        template.value = previousTemplate
        // Let the user notice that the template is missing, before the form is sent without it.
        cancelSubmit()
      }
      throw failure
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

  /** Fills a new entry with data of the previous page. */
  async function fillFromPreviousPage() {
    const queuedPhoto = queuedFile.take()
    if (queuedPhoto) void files.uploadApi.value.uploadAll([queuedPhoto])
    initialData = fillInitialData()
    await initialData
  }
  async function fillInitialData() {
    const [values] = await Promise.all([kind.fillNew?.(state), addPhotos()])
    initialValues = values ?? {}
  }

  /** Fills a new entry from the template that the address names, or from the default one. */
  async function fillFromInitialTemplate() {
    if (opened.createTemplate) return
    const defaultID = kind.defaultTemplate?.(form.values) ?? hotelTemplateID(kind.templateKind?.(), quorlID.value)
    const templateID = opened.useTemplateID ?? defaultID
    if (!templateID) return
    const record = await readTemplate(templateID)
    // Stop if the user has chosen another template meanwhile.
    if (templateRequests > 0) return
    // Show only a template that the user has chosen as selected. The hotel's default template just fills in the form.
    if (opened.useTemplateID) await applyTemplate(record)
    else await loadTemplate(record)
  }

  return { fillFromPreviousPage, fillFromInitialTemplate, applyTemplate, leaveTemplate }
}
