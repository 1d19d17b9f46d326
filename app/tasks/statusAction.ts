import { accepted } from '@/core/accepted.ts'
import { ajax, FailedReply } from '@/core/ajax.ts'
import { events } from '@/core/events.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import { errorHandler } from '@/ui/errorHandler.ts'
import type { Answer } from '@api/common.ts'
import type { StatusActionAnswer, TaskEvent } from '@api/tasks.ts'
import { actionRequest, type TaskButton, type TaskResult } from './taskActions.ts'

/** Sends an action and gives the entry as it is then. Rejected with the answer or the reply when it was refused. */
export async function statusAction(entry: TaskEvent, button: TaskButton, result?: TaskResult): Promise<TaskEvent> {
  const path = button.name === 'remindAll' ? 'tasks2/remindAll' : 'tasks2/doAction'
  const answer = await accepted(ajax(path).post<StatusActionAnswer>(actionRequest(entry, button, result)))
  const { taskID, dayID = 0, eventID } = answer.event
  events.emit('itemRead', { itemType: 'tmEvent', itemID: { taskID, dayID, eventID } })
  events.emit('itemUpdated', { item: answer.event })
  return answer.event
}

const answerOf = (failure: unknown) => (failure instanceof FailedReply ? failure.data : failure) as Answer | undefined

/** Somebody else was faster, so that the action is no longer there. */
export const isTooLate = (failure: unknown) => [answerOf(failure)?.errors].flat().includes('INVALID_ACTION')

export const isOffline = (failure: unknown) => failure instanceof FailedReply && failure.status <= 0

export const tooLateText = () => lang.t('This action failed. Maybe someone already did it.', 'tasks')

export function tellFailure(failure: unknown) {
  if (!isTooLate(failure)) return void errorHandler.errorMessage(failure)
  confirmModal.open({
    headline: lang.t('Action Failure', 'errorHandler'),
    text: tooLateText(),
    buttons: [{ id: 'ok', text: lang.t('OK', 'errorHandler'), kind: 'primary' }],
  })
}
