import { lazyComponent } from '@/core/lazy.ts'
import { templateCategories } from '@/core/trees.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import type { TemplateRecord, TemplateWord } from '@api/templates.ts'
import type { TemplateKind } from '@api/trees.ts'

export interface SelectTemplateOptions {
  type: TemplateWord
  /** Where the choice begins; without it in all of the person's. */
  quorlID?: Id
  categoryID?: Id
  /** Only templates of this quorl. */
  lockQuorl?: boolean
  cannotCreate?: boolean
  /** To look after templates: shows those that one may change, and deletes them. */
  isEditing?: boolean
}

export interface ChosenTemplate {
  /** Null when a new one is wanted. */
  template: TemplateRecord | null
  createTemplate?: true
  type: TemplateKind
  quorlID?: Id
  /** The category that was chosen. */
  cat?: Id
}

const SelectTemplateModal = lazyComponent(async () => {
  // The category that it begins with has a name then.
  await templateCategories.ready().catch(() => undefined)
  return import('./SelectTemplateModal.vue')
})

/** The templates of a kind, to choose one. Rejected when it is left without a choice. */
export const selectTemplateModal = {
  open: (options: SelectTemplateOptions) => openDialog<ChosenTemplate>(SelectTemplateModal, { options }),
}
