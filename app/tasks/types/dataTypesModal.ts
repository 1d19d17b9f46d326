import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { FieldModule } from '@api/taskTypes.ts'

const DataTypesModal = lazyComponent(() => import('./DataTypesModal.vue'))

/** Where administrators put together the fields that entries carry. */
export const dataTypesModal = {
  open: ({ module }: { module: FieldModule }) => openDialog<void>(DataTypesModal, { module }),
}
