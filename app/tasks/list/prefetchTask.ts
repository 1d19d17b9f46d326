import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { today } from '@/core/timeZones/today.ts'
import { prefetch } from '@/entries/prefetch.ts'
import { isOpen } from '@api/tasks/taskStates.ts'
import type { TaskDetailAnswer, TaskEvent } from '@api/tasks/tasks.ts'
import { prepareMeters } from '../checklists/meters.ts'
import { getChecklistApi } from '../checklists/taskChecklist.ts'

const path = 'tasks2/detail'

/**
 * Whether the current user has to do the task by the end of tomorrow. If so, it is prefetched, since the user may be
 * offline then.
 */
export function isDueSoon({ deadline, recipients }: TaskEvent): boolean {
  const endOfTomorrow = toSeconds(dayToDate(today() + 2))
  if (deadline >= endOfTomorrow) return false
  return recipients.some(
    ({ recipientID, stateString: state }) => sameId(recipientID, user.get()?.ID) && isOpen({ state }),
  )
}

/** Prefetches the details of a task in a list, including its checklist, so that it opens offline. */
export async function prefetchTask(row: TaskEvent) {
  const body = { taskID: String(row.taskID), dayID: String(row.dayID ?? 0) }
  const cachedEntry = () => ajax(path).getStored<TaskDetailAnswer>(body)?.event
  const previousEntry = cachedEntry()
  // The files of a row lack the entries that they link to, so they always differ.
  const isCached = ([name, value]: [string, unknown]) =>
    name === 'attachements' || JSON.stringify(value) === JSON.stringify(previousEntry?.[name as keyof TaskEvent])
  if (previousEntry && Object.entries(row).every(isCached)) return

  await prefetch(path, body)
  const entry = cachedEntry()
  const checklist = entry && getChecklistApi(entry)?.checklist
  prepareMeters(checklist?.quests ?? [])
}
