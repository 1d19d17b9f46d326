import { openDialog } from '@/ui/dialogs.ts'
import type { TaskEvent } from '@api/tasks.ts'
import { defineAsyncComponent } from 'vue'
import type { TaskButton } from './taskActions.ts'

const TaskResultModal = defineAsyncComponent(() => import('./TaskResultModal.vue'))

/** Asks for what an action needs and sends it; its `result` is the entry as it is then. */
export const taskResultModal = {
  open: (entry: TaskEvent, button: TaskButton) => openDialog<TaskEvent>(TaskResultModal, { entry, button }),
}
