import { lazyComponent } from '@/core/lazy.ts'
import { pdfModal } from '@/entries/reports/pdfModal.ts'
import { openDialog } from '@/ui/dialogs.ts'
import type { ChecklistDays, CompletionPdfRequest } from '@api/checklistStatistic.ts'
import type { Id } from '@api/common.ts'
import type { RepeatRule, TaskEvent } from '@api/tasks.ts'

const StatisticModal = lazyComponent(() => import('./ChecklistCompletionStatisticModalCtrl.vue'))

/** Whose checklists are looked at: those of an entry's days, or of a group. */
export interface StatisticSubject {
  subject: ChecklistDays
  title: string
  taskGroupID?: Id
  repeatType?: RepeatRule['type']
  /** The filter under which the list shows such entries. */
  type?: string
}

/** How complete the checklists of a series were. */
export const checklistStatisticModal = {
  openForEntry: ({ taskID, dayID, title, taskGroupID, repeat, type }: TaskEvent) =>
    checklistStatisticModal.open({ subject: { taskID, dayID }, title, taskGroupID, repeatType: repeat?.type, type }),
  open: (statistic: StatisticSubject) => openDialog<void>(StatisticModal, { statistic }),
  openPdf: (filters: CompletionPdfRequest['filters']) =>
    pdfModal.open({ kind: 'checklistStatistic', path: 'tmExport/checklistCompletionStatistic/pdf', body: { filters } }),
}
