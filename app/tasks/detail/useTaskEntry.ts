import { ajax } from '@/core/requests/ajax.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { useEntry } from '@/entries/useEntry.ts'
import type { Id } from '@api/common.ts'
import type { StatusActionAnswer, TaskDetailAnswer, TaskDetailRequest, TaskEvent } from '@api/tasks/tasks.ts'
import { tappedEntry } from './knownEntries.ts'
import { computed, onScopeDispose } from 'vue'
import { pageOfTask, withWaiting } from '../statusAction.ts'
import { stayOnDay } from './stayOnDay.ts'

const path = 'tasks2/detail'
const stepsOf = (entry?: TaskEvent) => entry?.history.length ?? 0

/** One day of an entry. */
export function useTaskEntry({ taskID, dayID }: { taskID: Id; dayID: Id }) {
  const body: TaskDetailRequest = { taskID, dayID }
  const row = tappedEntry(taskID, dayID)
  // Without network, the bell may have brought news that the list doesn't know.
  const isBehind = stepsOf(row) < stepsOf(ajax(path).getStored<TaskDetailAnswer>(body)?.event)
  const reading = useEntry<TaskDetailAnswer, 'event'>({
    path,
    body,
    key: 'event',
    row: isBehind ? undefined : row,
    // The files of a row come without what they hold.
    joined: (known, row) => ({ ...known, ...row, attachements: known.attachements }),
    nameOf: entry => ({
      itemType: 'tmEvent',
      itemID: { taskID, dayID: entry?.dayID ?? dayID, eventID: entry?.eventID },
    }),
    staleAfter: 300_000,
  })
  stayOnDay(body, reading.entry)
  // On a bad line it may take long until it can be read again.
  onScopeDispose(
    waitingChanges.onJudged(({ about }, reply) => {
      const known = reading.entry.value
      if (reply && known && about === pageOfTask(known)) reading.show((reply as StatusActionAnswer).event)
    }),
  )
  return { ...reading, entry: computed(() => reading.entry.value && withWaiting(reading.entry.value)) }
}
