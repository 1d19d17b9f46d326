import { answerOf, reasonsOf } from '@/core/requests/refusal.ts'
import type { TaskEditAnswer } from '@api/tasks/taskEditing.ts'
import { tmCollideModal } from './collideModal.ts'

const collisions = ['DAYID_COLLISION', 'two appointments of repeat are on the same date']

interface Sending {
  submit<Answer>(send: () => Promise<Answer>): Promise<Answer | undefined>
}

/** Submits the form of what may repeat, and tells which two of its days collide. Tasks have no end to be shown. */
export async function submitSeries<Answer>(form: Sending, send: () => Promise<Answer>, onlyStart = false) {
  let refused: unknown
  const answer = await form.submit(async () => {
    try {
      return await send()
    } catch (failure) {
      refused = failure
      throw failure
    }
  })
  const { errorInfo } = answerOf<TaskEditAnswer>(refused)
  const isCollision = reasonsOf(refused).some(({ key }) => collisions.includes(key))
  if (errorInfo && isCollision) void tmCollideModal.open(errorInfo, onlyStart)
  return answer
}
