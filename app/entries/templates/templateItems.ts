import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { router } from '@/core/pages/router.ts'
import { lang } from '@/i18n/lang.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { TemplateWord } from '@api/entries/templates.ts'
import { mdiFileDocumentEditOutline } from '@mdi/js'
import { selectTemplateModal } from './selectTemplateModal.ts'
import type { ChosenTemplate } from './SelectTemplateModal.vue'
import { templates } from './templates.ts'

/** Returns the URL parameters with which a form edits the selected template, or creates a new one. */
export function templateQuery({ template, cat: categoryID }: ChosenTemplate): Record<string, string> {
  if (template) return { editTemplateID: String(template.ID) }
  return categoryID ? { createTemplate: '1', cat: String(categoryID) } : { createTemplate: '1' }
}

/**
 * Returns the menu item with which users manage the templates of a list. `url` returns the form for the selected
 * template. `shown` is the hotel whose entries are listed.
 */
export function templateItems(type: TemplateWord, url: (choice: ChosenTemplate) => string, shown?: Id): MoreItem[] {
  if (!templates.templatesEnabled(type, shown)) return []
  async function manage() {
    const options = { type, quorlID: shown || (currentGlobals.value?.ID ?? ''), isEditing: true }
    const choice = await selectTemplateModal.open(options).result.catch(() => undefined)
    if (choice) await router.push(url(choice))
  }
  return [{ text: lang.t('Manage templates', 'templates'), icon: mdiFileDocumentEditOutline, run: manage }]
}
