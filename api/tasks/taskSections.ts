import { weekdayOf, type Day } from '../time/days.ts'
import type { TaskEvent } from './tasks.ts'

/** Each is a text of section "tasks", in the order in which lists show them. */
export const deadlineSections = [
  'Tasks without deadline',
  'Overdue',
  'Today',
  'Tomorrow',
  'This week',
  'Later',
  'Done',
] as const

/** What was done on former days is shown and hidden together with what is overdue: saved filters know that name alone. */
export const foldName = (section: string): string => (section === 'Done' ? 'Overdue' : section)

/** The last one is that of a list in an order without sections. */
export const prioritySections = [
  'Dispatchable',
  'Maximum priority',
  'High priority',
  'Normal priority',
  'Low priority',
  '-',
] as const

/** The heading in a list by deadline. `dayAt` tells the day on which a time (unix seconds) falls where the reader is. */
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
  // Weeks begin on Monday.
  return day < today + 8 - weekdayOf(today) ? 'This week' : 'Later'
}

const byPriority: Partial<Record<string, (typeof prioritySections)[number]>> = {
  max: 'Maximum priority',
  high: 'High priority',
  normal: 'Normal priority',
  low: 'Low priority',
}

/** The heading in a list by priority. Where nobody hands entries out, those that wait for it stand by their priority. */
export function prioritySection(
  { stateString, priority }: Pick<TaskEvent, 'stateString' | 'priority'>,
  dispatches = true,
) {
  if (dispatches && stateString === 'inDispatch') return 'Dispatchable'
  return byPriority[priority ?? ''] ?? ''
}
