import type { TaskEvent } from '../../../api/tasks.ts'
import { localTime, weekdayOf } from '../../core/localTime.ts'

export interface Section {
  /** The app's own word for it; "-" for a list without sections. */
  name: string
  events: TaskEvent[]
}

interface View {
  /** "deadline" for tasks, else the order that was chosen. */
  sort: string
  now: number
  timezone: string
}

export function deadlineSection(deadline: number, { now, timezone }: Omit<View, 'sort'>): string {
  if (!deadline) return 'Tasks without deadline'
  if (deadline < now) return 'Overdue'
  const today = localTime(now, timezone).day
  const day = localTime(deadline, timezone).day
  if (day === today) return 'Today'
  if (day === today + 1) return 'Tomorrow'
  // Weeks begin on Monday.
  return day < today + 8 - weekdayOf(today) ? 'This week' : 'Later'
}

const byPriority: Record<string, string> = {
  max: 'Maximum priority',
  high: 'High priority',
  normal: 'Normal priority',
  low: 'Low priority',
}

function sectionOf({ deadline, type, stateString, priority }: TaskEvent, view: View): string {
  if (view.sort === 'deadline') return deadlineSection(deadline, view)
  if (view.sort !== 'priority') return '-'
  return stateString === 'inDispatch' && type !== 'GUEST' ? 'Dispatchable' : (byPriority[priority ?? ''] ?? '-')
}

/** The list as the app divides it, each section once. */
export const sectionsOf = (events: TaskEvent[], view: View): Section[] =>
  [...Map.groupBy(events, event => sectionOf(event, view))].map(([name, events]) => ({ name, events }))
