import { dateToDay } from '@/core/time/dates.ts'
import { deadlineSection as sectionAt } from '@api/tasks/taskSections.ts'

export {
  deadlineSections,
  collapseKey as foldName,
  prioritySection,
  prioritySections,
} from '@api/tasks/taskSections.ts'

/** Returns the section of an entry in a list by deadline, in the device's time zone. */
export const deadlineSection = (deadline: number, isDone: boolean, now = new Date()) =>
  sectionAt(deadline, isDone, now.getTime() / 1000, time => dateToDay(new Date(time * 1000)))
