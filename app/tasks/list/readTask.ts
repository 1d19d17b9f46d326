import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { onDay } from '@/core/time/dates.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { today } from '@/core/timeZones/today.ts'
import { readAhead } from '@/entries/readAhead.ts'
import { isOpen } from '@api/tasks/taskStates.ts'
import type { TaskDetailAnswer, TaskEvent } from '@api/tasks/tasks.ts'
import { prepareMeters } from '../checklists/meters.ts'
import { getChecklistApi } from '../checklists/taskChecklist.ts'

const path = 'tasks2/detail'

/** Hers, and to be done by the end of tomorrow, which may begin without a network. */
export const isNext = ({ deadline, recipients }: TaskEvent): boolean =>
  deadline < toSeconds(onDay(today() + 2)) &&
  recipients.some(({ recipientID, stateString: state }) => sameId(recipientID, user.get()?.ID) && isOpen({ state }))

/** It can be opened where there is no network, with its checklist, which no row tells. */
export async function readTask(row: TaskEvent) {
  const body = { taskID: String(row.taskID), dayID: String(row.dayID ?? 0) }
  const keptEntry = () => ajax(path).getStored<TaskDetailAnswer>(body)?.event
  const kept = keptEntry()
  const isSame = ([name, value]: [string, unknown]) =>
    name === 'attachements' || JSON.stringify(value) === JSON.stringify(kept?.[name as keyof TaskEvent])
  if (kept && Object.entries(row).every(isSame)) return
  await readAhead(path, body)
  const entry = keptEntry()
  prepareMeters((entry && getChecklistApi(entry)?.checklist.quests) ?? [])
}
