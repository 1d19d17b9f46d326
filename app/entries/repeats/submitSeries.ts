import { errorBody, errorReasons } from '@/core/requests/errors.ts'
import type { TaskEditAnswer } from '@api/tasks/taskEditing.ts'
import { tmCollideModal } from './collideModal.ts'

const collisions = ['DAYID_COLLISION', 'two appointments of repeat are on the same date']

interface SubmittableForm {
  submit<Answer>(send: () => Promise<Answer>): Promise<Answer | undefined>
}

/**
 * Submits the form of an entry that may repeat. If two occurrences fall on the same date, a dialog shows which.
 * `onlyStart` is for tasks, which have no end.
 */
export async function submitSeries<Answer>(form: SubmittableForm, send: () => Promise<Answer>, onlyStart = false) {
  let error: unknown
  const answer = await form.submit(async () => {
    try {
      return await send()
    } catch (failure) {
      error = failure
      throw failure
    }
  })
  const { errorInfo } = errorBody<TaskEditAnswer>(error)
  const isCollision = errorReasons(error).some(({ key }) => collisions.includes(key))
  if (errorInfo && isCollision) void tmCollideModal.open(errorInfo, onlyStart)
  return answer
}
