import { router } from '@/core/pages/router.ts'
import { openDialog } from '@/ui/dialogs/dialogs.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import type { TaskButton } from './taskActions.ts'
import type { TypedResult } from './TaskResultModal.vue'

const backOnPage = (path: string) =>
  new Promise<void>(done => {
    const off = router.afterEach(to => {
      if (to.path !== path) return
      off()
      done()
    })
  })

/**
 * Asks for what an action needs and sends it. Gives the entry as it is then; rejected when it was left. It may lead to
 * the form of another entry, and comes back with what was `typed` in it.
 */
export const taskResultModal = {
  async open(entry: TaskEvent, button: TaskButton, former?: TypedResult): Promise<TaskEvent> {
    const { path } = router.currentRoute.value
    const props = { entry, button, typed: former }
    const { answer, typed } = await openDialog(() => import('./TaskResultModal.vue'), props).result
    if (answer) return answer
    await backOnPage(path)
    return taskResultModal.open(entry, button, typed)
  },
}
