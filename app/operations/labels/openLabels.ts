import { lazyComponent } from '@/core/lazy.ts'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { HousekeepingLabel } from '@api/works/labels.ts'
import type { Flavour } from '@api/works/records.ts'
import { mdiLabelOutline } from '@mdi/js'
import { mayInQuorl } from '../flavours.ts'

const ManageLabelsModal = lazyComponent(() => import('./ManageLabelsModal.vue'))
const EditLabelModal = lazyComponent(() => import('./EditLabelModal.vue'))

/** Where administrators keep the labels of rooms or machines. Tells whether any has changed. */
export const openLabels = (quorlID: Id, flavour: Flavour): Promise<boolean> =>
  openDialog<boolean>(ManageLabelsModal, { quorlID, flavour }).result.catch(() => false)

/** For the menu of a supervisor's day. */
export const labelsMenu = ({ quorlID, flavour }: { quorlID: Id; flavour: Flavour }): MoreItem[] =>
  mayInQuorl(flavour, quorlID, 'administrate')
    ? [
        {
          text: lang.t('Labels', 'housekeeping'),
          icon: mdiLabelOutline,
          run: () => openLabels(quorlID, flavour),
        },
      ]
    : []

/** Makes one label, of which some is known already. Gives it once it is saved. */
export const editLabelModal = {
  open: (quorlID: Id, start: Partial<HousekeepingLabel>) =>
    openDialog<HousekeepingLabel>(EditLabelModal, { quorlID, start }),
}
