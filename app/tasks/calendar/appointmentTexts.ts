import { roomLocations } from '@/core/org/trees.ts'
import { getDateText, getTimeText } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { timeZoneText, inDifferentTimezone } from '@/core/timeZones/timeZones.ts'
import { lang } from '@/i18n/lang.ts'
import type { Badge, Tone } from '@/ui/badges.ts'
import type { AppointmentRow, ParticipationState } from '@api/tasks/calendar.ts'
import type { Day } from '@api/time/days.ts'
import { localDays } from './appointmentDays.ts'

type AppointmentPeriod = Pick<AppointmentRow, 'isAllDay' | 'startTime' | 'endTime'>

const shortDate = (date: Date) => `${lang.dayShort(date.getDay())} ${getDateText(date)}`

/** Formats the date and time of an appointment in one line. */
export function whenText(appointment: AppointmentPeriod & Pick<AppointmentRow, 'quorlID'>): string {
  const { first, last } = localDays(appointment)
  const [start, end] = [shortDate(dayToDate(first)), shortDate(dayToDate(last))]
  if (appointment.isAllDay)
    return lang.list([first === last ? start : `${start} - ${end}`, lang.t('all-day', 'calendar')])
  const zone = inDifferentTimezone(appointment.quorlID)
    ? ` ${timeZoneText(new Date(appointment.startTime * 1000))}`
    : ''
  const endDate = first === last ? '' : `${shortDate(new Date(appointment.endTime * 1000))} `
  return `${start} ${getTimeText(appointment.startTime)} - ${endDate}${getTimeText(appointment.endTime)}${zone}`
}

/** Returns the start and end of an appointment, as shown in the calendar on one of its days. */
export function hoursOn(appointment: AppointmentPeriod, day: Day): [string, string?] {
  const { first, last } = localDays(appointment)
  const until = (text: string) => lang.t('until %time', 'calendar', { '%time': text })
  // If the appointment lasts less than a week, the weekday is enough.
  const lastName = last - day < 7 ? lang.dayShort(dayToDate(last).getDay()) : getDateText(dayToDate(last))
  const lastDay = last > day ? until(lastName ?? '') : undefined
  if (appointment.isAllDay || (day > first && day < last)) return [lang.t('All day', 'calendar'), lastDay]
  if (day > first) return [until(getTimeText(appointment.endTime))]
  return [getTimeText(appointment.startTime), lastDay ?? getTimeText(appointment.endTime)]
}

export const placeText = ({ locationID, locExtra }: Pick<AppointmentRow, 'locationID' | 'locExtra'>): string =>
  [locationID && roomLocations.find(locationID)?.name, locExtra].filter(Boolean).join(' ')

const tones: Record<ParticipationState, Tone> = { accepted: 'done', denied: 'late', maybe: 'soon', pending: 'open' }

export const participationBadge = (state: ParticipationState): Badge => ({
  text: lang.t(`${state}CalendarState`, 'calendar'),
  tone: tones[state],
})
