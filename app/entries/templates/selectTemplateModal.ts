import { templateCategories } from '@/core/org/trees.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { SelectTemplateOptions } from './SelectTemplateModal.vue'

async function load() {
  // The dialog needs the name of the preselected category.
  await templateCategories.ready().catch(() => undefined)
  return import('./SelectTemplateModal.vue')
}

/** Lets the user select a template. Rejects if they close the dialog. */
export const selectTemplateModal = {
  open: (options: SelectTemplateOptions) => openDialog(load, { options }),
}
