/*
 * Opens the shared PDF dialog for a single entry or for a task list. Both ways hand `pdfModal` a
 * path and a request body; only a single entry can also offer a scheduled report.
 */
import { quorls } from '@/core/org/quorls.ts'
import { pdfModal } from '@/entries/reports/pdfModal.ts'
import { canScheduleReports } from '@/entries/reports/reportOffer.ts'
import { lang } from '@/i18n/lang.ts'
import type { TaskEvent, TaskListRequest } from '@api/tasks/tasks.ts'
import { kindOf } from '../taskKinds.ts'

/** The filters, type and sections of the task list to print. */
interface PrintedList {
  filters: TaskListRequest
  type: string
  /** The sections to print: those that aren't collapsed. */
  sections: string[]
}

export const taskPdfModal = {
  openForEntry({ taskID, dayID, quorlID, type, title, clMeta }: TaskEvent) {
    const hasChecklist = Boolean(clMeta)
    // Both conditions have to hold, or else `report` stays undefined.
    const canBeScheduled = kindOf(type).section === 'tasks' && canScheduleReports('tasks', quorlID)
    return pdfModal.open({
      kind: 'task',
      quorlID,
      path: 'tasks2/showPDFVersion',
      body: { taskID, dayID, type, filters: { taskID, dayID }, hasChecklist },
      missingParts: hasChecklist ? [] : ['checklist', 'checklistDetails'],
      report: canBeScheduled
        ? { reportName: title, reportType: 'taskPDF', quorlID, meta: { filters: { taskID, dayID } } }
        : undefined,
    })
  },
  openForList({ filters, type, sections }: PrintedList) {
    // A list without a hotel in its filters covers several only if there is more than one; just
    // then the pages get a header saying so.
    const coversSeveralHotels = !filters.quorlID && quorls.size() > 1
    // The sections are sent as an object that maps each name to itself: `['a', 'b']` becomes `{ a:
    // 'a', b: 'b' }`.
    return pdfModal.open({
      kind: 'task',
      quorlID: filters.quorlID || undefined,
      pageHeaderText: coversSeveralHotels ? lang.t('All properties', 'statistic') : undefined,
      path: 'tasks2/showListPDFVersion',
      body: { type, filters, hasChecklist: false, sections: Object.fromEntries(sections.map(name => [name, name])) },
    })
  },
}
