import { lazyComponent } from '@/core/lazy.ts'
import { lang } from '@/i18n/lang.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/days.ts'
import type { Flavour, Routine } from '@api/works/records.ts'
import { mdiFilePdfBox, mdiPoll, mdiTableArrowDown } from '@mdi/js'

const HousekeepingPdfCtrl = lazyComponent(() => import('./HousekeepingPdfCtrl.vue'))
const WorkDayReportModal = lazyComponent(() => import('./WorkDayReportModal.vue'))
const WorkGroupExportCtrl = lazyComponent(() => import('./workGroupExportCtrl.vue'))

/** What an overview shows. */
export interface PrintedDay {
  day: Day
  quorlID: Id
  flavour: Flavour
  /** The key of its routines' step group. */
  group: string
  routines: Routine[]
  /** Who has works on this day. */
  userIDs: Id[]
}

/** The day's works as lists for those who do them. */
const openPdfDialog = (printed: PrintedDay) => openDialog<void>(HousekeepingPdfCtrl, { printed })

/** Who did how much, on one day or on several. */
const openDayReport = (printed: PrintedDay) => openDialog<void>(WorkDayReportModal, { printed })

/** What was done, as a table. */
const exportWorkGroupDialog = (printed: PrintedDay) => openDialog<void>(WorkGroupExportCtrl, { printed })

/** For the menu of a supervisor's day. */
export const papersMenu = (printed: PrintedDay): MoreItem[] => [
  { text: lang.t('Print lists', 'housekeeping'), icon: mdiFilePdfBox, run: () => openPdfDialog(printed) },
  ...(printed.flavour === 'housekeeping'
    ? [{ text: lang.t('Work day report', 'housekeeping'), icon: mdiPoll, run: () => openDayReport(printed) }]
    : []),
  { text: lang.t('Export', 'housekeeping'), icon: mdiTableArrowDown, run: () => exportWorkGroupDialog(printed) },
]
