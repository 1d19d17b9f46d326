import { roomLocations } from '@/core/house/trees.ts'
import { getDateText, getTimeText } from '@/core/time/dateTexts.ts'
import { onDay } from '@/core/time/dates.ts'
import { timeZoneText, inDifferentTimezone } from '@/core/timeZones/timeZones.ts'
import { lang } from '@/i18n/lang.ts'
import type { Mark, Tone } from '@/ui/marks.ts'
import type { AppointmentRow, ParticipationState } from '@api/tasks/calendar.ts'
import type { Day } from '@api/time/days.ts'
import { daysHere } from './appointmentDays.ts'

type Timed = Pick<AppointmentRow, 'isAllDay' | 'startTime' | 'endTime'>

const shortDate = (date: Date) => `${lang.dayShort(date.getDay())} ${getDateText(date)}`

/** When it is, in one line. */
export function whenText(one: Timed & Pick<AppointmentRow, 'quorlID'>): string {
  const { first, last } = daysHere(one)
  const [start, end] = [shortDate(onDay(first)), shortDate(onDay(last))]
  if (one.isAllDay) return lang.list([first === last ? start : `${start} - ${end}`, lang.t('all-day', 'calendar')])
  const zone = inDifferentTimezone(one.quorlID) ? ` ${timeZoneText(new Date(one.startTime * 1000))}` : ''
  const endDate = first === last ? '' : `${shortDate(new Date(one.endTime * 1000))} `
  return `${start} ${getTimeText(one.startTime)} - ${endDate}${getTimeText(one.endTime)}${zone}`
}

/** What one of its days says of its hours: when it begins or goes on, and until when. */
export function hoursOn(one: Timed, day: Day): [string, string?] {
  const { first, last } = daysHere(one)
  const until = (text: string) => lang.t('until %time', 'calendar', { '%time': text })
  // Within a week a weekday says which one.
  const lastName = last - day < 7 ? lang.dayShort(onDay(last).getDay()) : getDateText(onDay(last))
  const lastDay = last > day ? until(lastName ?? '') : undefined
  if (one.isAllDay || (day > first && day < last)) return [lang.t('All day', 'calendar'), lastDay]
  if (day > first) return [until(getTimeText(one.endTime))]
  return [getTimeText(one.startTime), lastDay ?? getTimeText(one.endTime)]
}

export const placeText = ({ locationID, locExtra }: Pick<AppointmentRow, 'locationID' | 'locExtra'>): string =>
  [locationID && roomLocations.find(locationID)?.name, locExtra].filter(Boolean).join(' ')

const tones: Record<ParticipationState, Tone> = { accepted: 'done', denied: 'late', maybe: 'soon', pending: 'open' }

export const stateMark = (state: ParticipationState): Mark => ({
  text: lang.t(`${state}CalendarState`, 'calendar'),
  tone: tones[state],
})
