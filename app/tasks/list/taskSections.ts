import { dateToDay } from '@/core/time/dates.ts'
import { deadlineSection } from '@api/tasks/taskSections.ts'

export { deadlineSections, collapseKey, prioritySection, prioritySections } from '@api/tasks/taskSections.ts'

/** Returns the section of an entry in a list by deadline, in the device's time zone. */
export const localDeadlineSection = (deadline: number, isDone: boolean, now = new Date()) =>
  deadlineSection(deadline, isDone, now.getTime() / 1000, time => dateToDay(new Date(time * 1000)))
