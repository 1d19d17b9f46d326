import type { Id } from '@api/common.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { sameId } from '@/core/text.ts'

let latest: TaskEvent | undefined

/** A row was tapped: its entry shows at once, before anything else is known of it. */
export const tapped = (entry: TaskEvent) => void (latest = entry)

export const tappedEntry = (taskID: Id, dayID: Id) =>
  latest && sameId(latest.taskID, taskID) && sameId(latest.dayID ?? 0, dayID) ? latest : undefined
