import { lazyComponent } from '@/core/lazy.ts'
import { openDialog, type DialogHandle } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import type { HandbookItem } from './handbookList.ts'

const MoveModal = lazyComponent(() => import('./MoveModal.vue'))

/** Moves articles and categories into another category of the same handbook. Answers where they are now. */
export const moveModal = {
  open: (items: HandbookItem[], quorlID?: Id): DialogHandle<Id> => openDialog(MoveModal, { items, quorlID }),
}
