/*
 * Builds the texts that describe an appointment: its full period in one line, its hours on a
 * single calendar day, its place and the user's participation. Days come from localDays and so
 * follow the device's time zone. Start and end times are in seconds and are multiplied by 1000 for
 * a Date.
 */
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
  const { isAllDay, startTime, endTime, quorlID } = appointment
  const { first, last } = localDays(appointment)
  const isOneDay = first === last
  const firstDate = shortDate(dayToDate(first))
  if (isAllDay) {
    const dates = isOneDay ? firstDate : `${firstDate} - ${shortDate(dayToDate(last))}`
    return lang.list([dates, lang.t('all-day', 'calendar')])
  }

  const start = `${firstDate} ${getTimeText(startTime)}`
  // Taken from the end time and not from the last day, since these differ at midnight: an
  // appointment from the 8th until 0:00 on the 10th has the 9th as its last day, but its end reads
  // as the 10th, 0:00.
  const endDate = isOneDay ? '' : `${shortDate(new Date(endTime * 1000))} `
  const timezone = inDifferentTimezone(quorlID) ? ` ${timeZoneText(new Date(startTime * 1000))}` : ''
  return `${start} - ${endDate}${getTimeText(endTime)}${timezone}`
}

/** Returns the start and end of an appointment, as shown in the calendar on one of its days. */
export function hoursOn(appointment: AppointmentPeriod, day: Day): [string, string?] {
  // Expects a day within the appointment. From 22:00 on the 8th to 2:00 on the 10th, the 8th gives
  // the start and "until" with a weekday, the 9th gives "All day" with the same "until", and the
  // 10th gives only "until 2:00".
  const { first, last } = localDays(appointment)
  const beganEarlier = day > first
  const endsLater = day < last
  const until = (text: string) => lang.t('until %time', 'calendar', { '%time': text })
  const untilLastDay = endsLater ? until(nameOfLastDay(last, day)) : undefined

  const fillsDay = appointment.isAllDay || (beganEarlier && endsLater)
  if (fillsDay) return [lang.t('All day', 'calendar'), untilLastDay]
  // Days in between have returned above, so this is the last day of several.
  if (beganEarlier) return [until(getTimeText(appointment.endTime))]
  return [getTimeText(appointment.startTime), untilLastDay ?? getTimeText(appointment.endTime)]
}

/** Returns the weekday if it is clear which one is meant, because it is less than a week away. Otherwise the date. */
function nameOfLastDay(last: Day, day: Day): string {
  const date = dayToDate(last)
  // Seven days ahead the weekday would be the same as that of the day itself: seen from the 8th,
  // the 14th is named by weekday and the 15th by date.
  return (last - day < 7 ? lang.dayShort(date.getDay()) : getDateText(date)) ?? ''
}

export const placeText = ({ locationID, locExtra }: Pick<AppointmentRow, 'locationID' | 'locExtra'>): string =>
  [locationID && roomLocations.find(locationID)?.name, locExtra].filter(Boolean).join(' ')

const tones: Record<ParticipationState, Tone> = { accepted: 'done', denied: 'late', maybe: 'soon', pending: 'open' }

export const participationBadge = (state: ParticipationState): Badge => ({
  text: lang.t(`${state}CalendarState`, 'calendar'),
  tone: tones[state],
})
