import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { StatusActionAnswer, TaskEvent } from '@api/tasks.ts'
import { actionRequest, type TaskButton, type TaskResult } from './taskActions.ts'

/** Sends an action and gives the entry as it is then. */
export async function statusAction(entry: TaskEvent, button: TaskButton, result?: TaskResult): Promise<TaskEvent> {
  const path = button.name === 'remindAll' ? 'tasks2/remindAll' : 'tasks2/doAction'
  const answer = await ajax(path).change<StatusActionAnswer>(actionRequest(entry, button, result))
  const { taskID, dayID = 0, eventID } = answer.event
  events.emit('itemRead', { itemType: 'tmEvent', itemID: { taskID, dayID, eventID } })
  events.emit('itemUpdated', { item: answer.event })
  return answer.event
}
