import { deadlineSection, prioritySection } from '../../../api/tasks/taskSections.ts'
import type { TaskEvent } from '../../../api/tasks/tasks.ts'
import { localTime } from '../../core/time/localTime.ts'

export interface Section {
  /** The key of the section, as in the app. "-" in a list without sections. */
  name: string
  events: TaskEvent[]
}

interface View {
  /** "deadline" for tasks, otherwise the order that the user has chosen. */
  sort: string
  now: number
  timezone: string
}

function sectionOf(event: TaskEvent, { sort, now, timezone }: View): string {
  if (sort === 'deadline') {
    return deadlineSection(event.deadline, event.stateString === 'done', now, time => localTime(time, timezone).day)
  }
  // `startsWith()` includes an older sort order, "priority_old".
  return (sort.startsWith('priority') && prioritySection(event, event.type !== 'GUEST')) || '-'
}

/** Divides a list into the same sections as the app. */
export const sectionsOf = (events: TaskEvent[], view: View): Section[] =>
  [...Map.groupBy(events, event => sectionOf(event, view))].map(([name, events]) => ({ name, events }))
