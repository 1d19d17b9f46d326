import { templateCategories } from '@/core/house/trees.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { CreateTemplateOptions } from './CreateTemplateModal.vue'

async function load() {
  // The category that it begins with has a name then.
  await templateCategories.ready().catch(() => undefined)
  return import('./CreateTemplateModal.vue')
}

/** Asks what a template is called, where it stands and who may use it, and gives it once it is saved. */
export const createTemplateModal = {
  open: (options: CreateTemplateOptions) => openDialog(load, { options }),
}
