import { hasDay, type Series } from '../../../api/repeats.ts'
import type { Day } from '../../../api/days.ts'

/** Whether something that comes round after a calendar is due on this day. Without one it is due every day. */
export function comesRound(timing: string | null, day: Day): boolean {
  return !timing || hasDay(JSON.parse(timing) as Series, day)
}
