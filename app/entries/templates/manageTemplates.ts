import { router } from '@/core/pages/router.ts'
import type { Id } from '@api/common.ts'
import type { TemplateWord } from '@api/templates.ts'
import { selectTemplateModal } from './selectTemplateModal.ts'
import type { ChosenTemplate } from './SelectTemplateModal.vue'

/** What tells a form that it changes a template, or makes another. */
export const templateQuery = ({ template, cat }: ChosenTemplate): Record<string, string> => ({
  ...(template ? { editTemplateID: String(template.ID) } : { createTemplate: '1', ...(cat && { cat: String(cat) }) }),
})

/** Shows the templates of a kind; the form at `url` changes the chosen one, or makes another. */
export async function manageTemplates(type: TemplateWord, quorlID: Id, url: (choice: ChosenTemplate) => string) {
  const choice = await selectTemplateModal.open({ type, quorlID, isEditing: true }).result.catch(() => undefined)
  if (choice) await router.push(url(choice))
}
