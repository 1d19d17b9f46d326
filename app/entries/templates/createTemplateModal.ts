import { lazyComponent } from '@/core/lazy.ts'
import { templateCategories } from '@/core/trees.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import type { EditTemplateRequest, TemplateRecord } from '@api/templates.ts'
import type { TemplateKind } from '@api/trees.ts'

export interface CreateTemplateOptions {
  type: TemplateKind
  quorlID: Id
  /** The one that is to be changed. */
  template?: TemplateRecord | null
  categoryID?: Id
  /** What stands in the form is called so already. */
  title?: string
  /** The dialog stays open until this has worked. */
  save(settings: TemplateSettings): Promise<TemplateRecord>
}

export type TemplateSettings = Required<
  Pick<EditTemplateRequest, 'title' | 'description' | 'categoryID' | 'userRights' | 'groupRights' | 'base'>
>

const CreateTemplateModal = lazyComponent(async () => {
  // The category that it begins with has a name then.
  await templateCategories.ready().catch(() => undefined)
  return import('./CreateTemplateModal.vue')
})

/** Asks what a template is called, where it stands and who may use it, and gives it once it is saved. */
export const createTemplateModal = {
  open: (options: CreateTemplateOptions) => openDialog<TemplateRecord>(CreateTemplateModal, { options }),
}
