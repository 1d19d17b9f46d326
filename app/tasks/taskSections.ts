import type { TaskEvent } from '@api/tasks.ts'

/** Each is a text of section "tasks", in the order in which the list shows them. */
export const deadlineSections = [
  'Tasks without deadline',
  'Overdue',
  'Today',
  'Tomorrow',
  'This week',
  'Later',
] as const

/** The last one is that of a list in an order without sections. */
export const prioritySections = [
  'Dispatchable',
  'Maximum priority',
  'High priority',
  'Normal priority',
  'Low priority',
  '-',
] as const

const startOfDay = (now: Date, days = 0) => new Date(now.getFullYear(), now.getMonth(), now.getDate() + days)

/** The heading under which an entry stands in a list by deadline. Weeks begin on Monday. */
export function deadlineSection({ deadline }: Pick<TaskEvent, 'deadline'>, now = new Date()) {
  if (!deadline) return 'Tasks without deadline'
  const time = deadline * 1000
  const tomorrow = startOfDay(now, 1)
  const dayAfter = startOfDay(now, 2)
  // Monday itself, when tomorrow or the day after is one.
  const nextWeek = startOfDay(tomorrow, (8 - tomorrow.getDay()) % 7)
  if (time < now.getTime()) return 'Overdue'
  if (time < tomorrow.getTime()) return 'Today'
  if (time < dayAfter.getTime()) return 'Tomorrow'
  return time < nextWeek.getTime() ? 'This week' : 'Later'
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
