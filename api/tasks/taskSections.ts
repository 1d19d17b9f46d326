import { weekdayOf, type Day } from '../time/days.ts'
import type { TaskEvent } from './tasks.ts'

/** Section titles of a list sorted by deadline, from top to bottom. Each is a text of section "tasks". */
export const deadlineSections = [
  'Tasks without deadline',
  'Overdue',
  'Today',
  'Tomorrow',
  'This week',
  'Later',
  'Done',
] as const

/**
 * Returns the key under which the collapsed state of a section is saved. "Done" shares the key of "Overdue", since
 * saved filters know no other.
 */
export const collapseKey = (section: string): string => (section === 'Done' ? 'Overdue' : section)

/** Section titles of a list sorted by priority. "-" is for lists whose sort order has no sections. */
export const prioritySections = [
  'Dispatchable',
  'Maximum priority',
  'High priority',
  'Normal priority',
  'Low priority',
  '-',
] as const

/**
 * Returns the section of a task in a list by deadline. `dayAt` converts Unix seconds to the day in the user's time
 * zone.
 */
export function deadlineSection(
  deadline: number,
  isDone: boolean,
  now: number,
  dayAt: (time: number) => Day,
): (typeof deadlineSections)[number] {
  if (!deadline) return 'Tasks without deadline'
  const today = dayAt(now)
  const day = dayAt(deadline)
  if (isDone && day < today) return 'Done'
  if (!isDone && deadline < now) return 'Overdue'
  if (day === today) return 'Today'
  if (day === today + 1) return 'Tomorrow'
  // The week ends on Sunday.
  return day < today + 8 - weekdayOf(today) ? 'This week' : 'Later'
}

const byPriority: Partial<Record<string, (typeof prioritySections)[number]>> = {
  max: 'Maximum priority',
  high: 'High priority',
  normal: 'Normal priority',
  low: 'Low priority',
}

/**
 * Returns the section of a task in a list by priority. If `dispatches` is false, tasks that wait to be dispatched are
 * listed by priority, too.
 */
export function prioritySection(
  { stateString, priority }: Pick<TaskEvent, 'stateString' | 'priority'>,
  dispatches = true,
) {
  if (dispatches && stateString === 'inDispatch') return 'Dispatchable'
  return byPriority[priority ?? ''] ?? ''
}
