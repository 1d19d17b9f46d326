import { templateCategories } from '@/core/house/trees.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { SelectTemplateOptions } from './SelectTemplateModal.vue'

async function load() {
  // The category that it begins with has a name then.
  await templateCategories.ready().catch(() => undefined)
  return import('./SelectTemplateModal.vue')
}

/** The templates of a kind, to choose one. Rejected when it is left without a choice. */
export const selectTemplateModal = {
  open: (options: SelectTemplateOptions) => openDialog(load, { options }),
}
