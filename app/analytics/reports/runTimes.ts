import { getTimeText } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { zoneText } from '@/entries/reports/scheduleTexts.ts'
import { parseDay, type Day } from '@api/time/days.ts'
import { localTime, type LocalTime } from '@api/time/localTime.ts'
import type { ReportRun, ReportSchedule } from '@api/entries/reports.ts'

/** A day and time in the time zone of the schedule. */
export interface ScheduledTime {
  day: Day
  clock: string
}

const formatTime = ({ day, seconds }: LocalTime, time?: number, timeZone?: string): ScheduledTime => {
  const clock = getTimeText(dayToDate(day, Math.floor(seconds / 60)))
  return { day, clock: [clock, zoneText(time, timeZone)].filter(Boolean).join(' ') }
}

/** Returns the time of the next run, if there is one. */
export const nextRunTime = ({ nextTime, timeZone }: ReportSchedule): ScheduledTime | undefined =>
  nextTime ? formatTime(localTime(nextTime, timeZone), nextTime, timeZone) : undefined

export function timeOfRun({ reportDateTime, time, timeZone }: ReportRun): ScheduledTime {
  const [date, clock = ''] = reportDateTime.split(' ')
  const [hours = 0, minutes = 0] = clock.split(':').map(Number)
  return formatTime({ day: parseDay(date) ?? 0, seconds: hours * 3600 + minutes * 60 }, time, timeZone)
}
