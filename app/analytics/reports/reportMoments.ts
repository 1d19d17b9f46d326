import { getTimeText } from '@/core/time/dateTexts.ts'
import { onDay } from '@/core/time/dates.ts'
import { zoneText } from '@/entries/reports/scheduleTexts.ts'
import { readDay, type Day } from '@api/time/days.ts'
import { localTime, type LocalTime } from '@api/time/localTime.ts'
import type { ReportRun, ReportSchedule } from '@api/entries/reports.ts'

/** When something happens, by the clocks of its schedule. */
export interface ReportMoment {
  day: Day
  clock: string
}

const momentOf = ({ day, seconds }: LocalTime, time?: number, timeZone?: string): ReportMoment => {
  const clock = getTimeText(onDay(day, Math.floor(seconds / 60)))
  return { day, clock: [clock, zoneText(time, timeZone)].filter(Boolean).join(' ') }
}

/** The next report; nothing when there is none to come. */
export const nextMoment = ({ nextTime, timeZone }: ReportSchedule): ReportMoment | undefined =>
  nextTime ? momentOf(localTime(nextTime, timeZone), nextTime, timeZone) : undefined

export function momentOfRun({ reportDateTime, time, timeZone }: ReportRun): ReportMoment {
  const [date, clock = ''] = reportDateTime.split(' ')
  const [hours = 0, minutes = 0] = clock.split(':').map(Number)
  return momentOf({ day: readDay(date) ?? 0, seconds: hours * 3600 + minutes * 60 }, time, timeZone)
}
