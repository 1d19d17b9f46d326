import { router } from '@/core/pages/router.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import { backOnPage } from '@/ui/inputs/createdEntry.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { TaskButton } from './taskActions.ts'
import type { TypedResult } from './TaskResultModal.vue'

/**
 * Asks for the input that an action needs, and sends it. Returns the updated entry, and rejects if the user cancels. If
 * the user has to create another entry first, the dialog closes for that form, and opens again with its previous input.
 */
export const taskResultModal = {
  async open(entry: TaskEvent, button: TaskButton, previousInput?: TypedResult): Promise<TaskEvent> {
    const { path } = router.currentRoute.value
    const props = { entry, button, typed: previousInput }
    const { answer, typed } = await openDialog(() => import('./TaskResultModal.vue'), props).result
    if (answer) return answer
    await backOnPage(path)
    return taskResultModal.open(entry, button, typed)
  },
}
