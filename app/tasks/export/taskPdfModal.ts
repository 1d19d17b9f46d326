import { openDialog } from '@/ui/dialogs.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent, TaskListRequest } from '@api/tasks.ts'
import { defineAsyncComponent } from 'vue'

const TasksPdfCtrl = defineAsyncComponent(() => import('./TasksPdfCtrl.vue'))

/** What is to be printed: one entry, or a list as it is filtered. */
export interface PdfSubject {
  quorlID?: Id
  filters: TaskListRequest
  /** An entry's kind, or that of the list. */
  type: string
  isDetailView?: boolean
  hasChecklist?: boolean
  /** The sections of a list that are not folded away. */
  sections?: string[]
}

export const taskPdfModal = {
  openForEntry: ({ taskID, dayID, quorlID, type, clMeta }: TaskEvent) =>
    taskPdfModal.open({ quorlID, type, filters: { taskID, dayID }, isDetailView: true, hasChecklist: Boolean(clMeta) }),
  open: (subject: PdfSubject) => openDialog<void>(TasksPdfCtrl, { subject }),
}
