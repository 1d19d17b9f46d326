/*
 * Builds the menu entry as a list of one or no items, depending on the user's rights in this
 * quorl.
 */
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { Flavour } from '@api/operations/works/rooms.ts'
import { mdiLabelOutline } from '@mdi/js'
import { mayInQuorl } from '../flavours.ts'

/** Menu item for managers that opens the labels. */
export function labelsMenu({ quorlID, flavour }: { quorlID: Id; flavour: Flavour }): MoreItem[] {
  if (!mayInQuorl(flavour, quorlID, 'manage', 'administrate')) return []
  return [
    {
      text: lang.t('Labels', 'housekeeping'),
      icon: mdiLabelOutline,
      // The import sits inside the callback, so building the menu doesn't load the dialog's code.
      run: () => openDialog(() => import('./ManageLabelsModal.vue'), { quorlID, flavour }),
    },
  ]
}
