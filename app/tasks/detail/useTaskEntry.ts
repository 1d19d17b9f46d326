import { useEntry } from '@/entries/useEntry.ts'
import type { Id } from '@api/common.ts'
import type { TaskDetailAnswer, TaskDetailRequest } from '@api/tasks.ts'
import { tappedEntry } from './knownEntries.ts'
import { computed } from 'vue'
import { withWaiting } from '../statusAction.ts'
import { stayOnDay } from './stayOnDay.ts'

/** One day of an entry. */
export function useTaskEntry({ taskID, dayID }: { taskID: Id; dayID: Id }) {
  const body: TaskDetailRequest = { taskID, dayID }
  const reading = useEntry<TaskDetailAnswer, 'event'>({
    path: 'tasks2/detail',
    body,
    key: 'event',
    row: tappedEntry(taskID, dayID),
    // The files of a row come without what they hold.
    joined: (known, row) => ({ ...known, ...row, attachements: known.attachements }),
    nameOf: entry => ({
      itemType: 'tmEvent',
      itemID: { taskID, dayID: entry?.dayID ?? dayID, eventID: entry?.eventID },
    }),
    staleAfter: 300_000,
  })
  stayOnDay(body, reading.entry)
  return { ...reading, entry: computed(() => reading.entry.value && withWaiting(reading.entry.value)) }
}
