import { lazyComponent } from '@/core/lazy.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/days.ts'
import type { Flavour, Routine } from '@api/works/records.ts'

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
export const openPdfDialog = (printed: PrintedDay) => openDialog<void>(HousekeepingPdfCtrl, { printed })

/** Who did how much, on one day or on several. */
export const openDayReport = (printed: PrintedDay) => openDialog<void>(WorkDayReportModal, { printed })

/** What was done, as a table. */
export const exportWorkGroupDialog = (printed: PrintedDay) => openDialog<void>(WorkGroupExportCtrl, { printed })
