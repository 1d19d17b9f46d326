import { events } from '@/core/events.ts'
import { getItemURL } from '@/core/org/entryTypes.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { user } from '@/core/session/user.ts'
import { plainText } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { StatusActionAnswer, StatusActionRequest, TaskEvent } from '@api/tasks/tasks.ts'
import { checklistKey } from './checklists/answers/localAnswers.ts'
import { actionRequest, actionText, withActions, type TaskButton, type TaskResult } from './taskActions.ts'

/**
 * Whether a status action is queued while offline. Users do these actions on the spot, where there may be no
 * connection.
 */
export const isQueuedOffline = ({ action }: TaskButton) => ['accept', 'process', 'do'].includes(action.action)

export const taskChangeKey = ({ taskID, dayID }: Pick<TaskEvent, 'taskID' | 'dayID'>) => `task ${taskID},${dayID || 0}`

/** Returns the entry with the user's queued actions applied. */
export function withPendingActions(entry: TaskEvent): TaskEvent {
  const done = pendingChanges.ofPage(taskChangeKey(entry)).map(({ body }) => body as StatusActionRequest)
  return done.length ? withActions(entry, done, user.get()?.ID ?? 0) : entry
}

/** Queues an action. The user's answers to the entry's checklist are sent before it. */
function queueAction(entry: TaskEvent, button: TaskButton, result?: TaskResult) {
  const { taskID, dayID, type, title } = entry
  const description = [actionText(button, type), plainText(result?.text ?? '')].filter(Boolean).join(' · ')
  return pendingChanges.addAndWait<StatusActionAnswer>({
    path: 'tasks2/doAction',
    body: actionRequest(entry, button, result),
    title: lang.labelled(title, description),
    about: taskChangeKey(entry),
    isStep: true,
    after: [checklistKey('tm2/checklists', { taskID, dayID })],
    formUrl: getItemURL(entry),
  })
}

/** Sends an action, and returns the updated entry. If the action was only queued, returns the entry unchanged. */
export async function statusAction(entry: TaskEvent, button: TaskButton, result?: TaskResult): Promise<TaskEvent> {
  const path = button.name === 'remindAll' ? 'tasks2/remindAll' : 'tasks2/doAction'
  const answer = isQueuedOffline(button)
    ? await queueAction(entry, button, result)
    : await ajax(path).change<StatusActionAnswer>(actionRequest(entry, button, result))
  if (!answer) return entry
  const { taskID, dayID = 0, eventID } = answer.event
  events.emit('itemRead', { itemType: 'tmEvent', itemID: { taskID, dayID, eventID } })
  events.emit('itemUpdated', { item: answer.event })
  return answer.event
}
