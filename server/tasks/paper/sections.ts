import { deadlineSection, prioritySection } from '../../../api/tasks/taskSections.ts'
import type { TaskEvent } from '../../../api/tasks/tasks.ts'
import { localTime } from '../../core/time/localTime.ts'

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

function sectionOf(event: TaskEvent, { sort, now, timezone }: View): string {
  if (sort === 'deadline') {
    return deadlineSection(event.deadline, event.stateString === 'done', now, time => localTime(time, timezone).day)
  }
  // An older form of this order is called "priority_old".
  return (sort.startsWith('priority') && prioritySection(event, event.type !== 'GUEST')) || '-'
}

/** The list as the app divides it, each section once. */
export const sectionsOf = (events: TaskEvent[], view: View): Section[] =>
  [...Map.groupBy(events, event => sectionOf(event, view))].map(([name, events]) => ({ name, events }))
