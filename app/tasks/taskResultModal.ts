import { lazyComponent } from '@/core/lazy.ts'
import { openForm } from '@/ui/inputs/genericFormModal.ts'
import type { TaskEvent } from '@api/tasks.ts'
import type { TaskButton } from './taskActions.ts'

const TaskResultModal = lazyComponent(() => import('./TaskResultModal.vue'))

/** Asks for what an action needs and sends it. Gives the entry as it is then; rejected when it was left. */
export const taskResultModal = {
  open: (entry: TaskEvent, button: TaskButton) => openForm<TaskEvent>(TaskResultModal, { entry, button }),
}
