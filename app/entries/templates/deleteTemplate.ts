import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import type { TemplateRecord, TemplateWord } from '@api/entries/templates.ts'
import { templates } from './templates.ts'

/** Deletes a template after confirmation. Returns whether it was deleted. */
export async function deleteTemplate(type: TemplateWord, { ID, title }: Pick<TemplateRecord, 'ID' | 'title'>) {
  const isSure = await confirmModal.askToDelete({
    headline: lang.t('Delete', 'templates'),
    description: [{ content: title, bold: true }],
    text: lang.t('Do you really want to delete this template?', 'templates'),
  })
  if (!isSure) return false
  try {
    await templates.deleteTemplate(type, ID)
    return true
  } catch (failure) {
    void errorHandler.errorMessage(failure)
    return false
  }
}
