import { templateCategories } from '@/core/org/trees.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { CreateTemplateOptions } from './CreateTemplateModal.vue'

async function load() {
  // Wait for the template categories, since the form shows the name of the preselected one.
  await templateCategories.ready().catch(() => undefined)
  return import('./CreateTemplateModal.vue')
}

/** Asks for a template's title, category and permissions. Resolves with the saved template. */
export const createTemplateModal = {
  open: (options: CreateTemplateOptions) => openDialog(load, { options }),
}
