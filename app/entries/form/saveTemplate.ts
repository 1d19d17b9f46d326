import type { AnyValues } from '@/ui/forms/formFields.ts'
import { invalidateLists } from '@/ui/list/listMemory.ts'
import type { TemplateRecord } from '@api/entries/templates.ts'
import type { TemplateKind } from '@api/org/trees.ts'
import { createTemplateModal } from '../templates/createTemplateModal.ts'
import { templates } from '../templates/templates.ts'
import type { EntryRecord, FormState, EditConflictsOf } from './entryFormKind.ts'
import type { formRequests } from './formRequests.ts'

interface Source<Values extends object, Entry extends EntryRecord> {
  type: TemplateKind
  state: FormState<Values, Entry>
  others: EditConflictsOf<Values, Entry>
  keep: ReturnType<typeof formRequests>['keepTemplate']
}

/**
 * Saves the content of a form as a new template, or updates the template that is being edited. First asks for its name
 * and permissions.
 */
export async function saveTemplate<Values extends object, Entry extends EntryRecord>({
  type,
  state,
  others,
  keep,
}: Source<Values, Entry>): Promise<TemplateRecord | undefined> {
  const { opened, quorlID, template, form } = state
  const { editTemplateID, createTemplate, templateCategoryID: categoryID } = opened
  // Reload the template, since another user may have changed its name and permissions since the form was opened.
  const existing = editTemplateID
    ? await templates.getTemplateByID(editTemplateID).then(
        answer => answer.template,
        () => template.value,
      )
    : undefined
  const { title, headline = title } = form.values as AnyValues
  const dialog = createTemplateModal.open({
    type,
    quorlID: quorlID.value,
    template: existing,
    categoryID,
    title: headline,
    async save(settings) {
      const hidden = await others.sendMerged(() => keep(existing?.itemID, others.known.value?.editVersion))
      // If another user has changed the template, close the dialog: the form below shows the conflicts.
      if (!hidden) return void dialog.dismiss()
      const { itemID, quorlID, options } = hidden
      const content = { itemID, quorlID, options, itemType: type }
      const record = { ...content, ...settings, ...(existing && { templateID: existing.ID }) }
      return (await templates.editTemplate(type, record)).template
    },
  })
  const saved = await dialog.result.catch(() => undefined)
  invalidateLists()
  if (saved && !editTemplateID && !createTemplate) template.value = saved
  return saved
}
