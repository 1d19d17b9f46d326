import type { Id } from '@api/common.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { sameId } from '@/core/text.ts'

let lastTapped: TaskEvent | undefined

/** Remembers the entry of a tapped row. It is shown until the details are loaded. */
export const rememberTapped = (entry: TaskEvent) => void (lastTapped = entry)

export const tappedEntry = (taskID: Id, dayID: Id) =>
  lastTapped && sameId(lastTapped.taskID, taskID) && sameId(lastTapped.dayID ?? 0, dayID) ? lastTapped : undefined
