import type { AnyValues } from '@/ui/forms/formFields.ts'
import { invalidateLists } from '@/ui/list/listMemory.ts'
import type { TemplateRecord } from '@api/entries/templates.ts'
import type { TemplateKind } from '@api/org/trees.ts'
import { createTemplateModal } from '../templates/createTemplateModal.ts'
import { templates } from '../templates/templates.ts'
import type { EntryRecord, FormState, EditConflictsOf } from './entryFormKind.ts'
import { readTemplate, type formRequests } from './formRequests.ts'

interface Source<Values extends object, Entry extends EntryRecord> {
  type: TemplateKind
  state: FormState<Values, Entry>
  editConflicts: EditConflictsOf<Values, Entry>
  keep: ReturnType<typeof formRequests>['keepTemplate']
}

/**
 * Saves the content of a form as a new template, or updates the template that is being edited. First asks for its name
 * and permissions.
 */
export async function saveTemplate<Values extends object, Entry extends EntryRecord>({
  type,
  state,
  editConflicts,
  keep,
}: Source<Values, Entry>): Promise<TemplateRecord | undefined> {
  const { opened, quorlID, template, form } = state
  const { editTemplateID, createTemplate, templateCategoryID: categoryID } = opened
  // Reload the template, since another user may have changed its name and permissions since the form was opened.
  const editedTemplate = editTemplateID ? await readTemplate(editTemplateID).catch(() => template.value) : undefined
  const { title, headline = title } = form.values as AnyValues
  const dialog = createTemplateModal.open({
    type,
    quorlID: quorlID.value,
    template: editedTemplate,
    categoryID,
    title: headline,
    async save(settings) {
      const saveContent = () => keep(editedTemplate?.itemID, editConflicts.known.value?.editVersion)
      const savedContent = await editConflicts.sendMerged(saveContent)
      // If another user has changed the template, close the dialog: the form below shows the conflicts.
      if (!savedContent) return void dialog.dismiss()
      const { itemID, quorlID, options } = savedContent
      const content = { itemID, quorlID, options, itemType: type, templateID: editedTemplate?.ID }
      const answer = await templates.editTemplate(type, { ...content, ...settings })
      return answer.template
    },
  })
  const savedTemplate = await dialog.result.catch(() => undefined)
  invalidateLists()
  // The form of an entry continues as if it had been filled from the new template.
  const isEntryForm = !editTemplateID && !createTemplate
  if (savedTemplate && isEntryForm) template.value = savedTemplate
  return savedTemplate
}
