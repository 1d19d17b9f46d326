import { pdfModal } from '@/entries/reports/pdfModal.ts'
import type { TaskEvent, TaskListRequest } from '@api/tasks.ts'

/** A list as it is filtered. */
interface PrintedList {
  filters: TaskListRequest
  type: string
  /** The sections that are not folded away. */
  sections: string[]
}

export const taskPdfModal = {
  openForEntry({ taskID, dayID, quorlID, type, clMeta }: TaskEvent) {
    const hasChecklist = Boolean(clMeta)
    return pdfModal.open({
      kind: 'task',
      quorlID,
      path: 'tasks2/showPDFVersion',
      body: { taskID, dayID, type, filters: { taskID, dayID }, hasChecklist },
      lacks: hasChecklist ? [] : ['checklist', 'checklistDetails'],
    })
  },
  openForList: ({ filters, type, sections }: PrintedList) =>
    pdfModal.open({
      kind: 'task',
      path: 'tasks2/showListPDFVersion',
      body: { type, filters, hasChecklist: false, sections: Object.fromEntries(sections.map(name => [name, name])) },
    }),
}
