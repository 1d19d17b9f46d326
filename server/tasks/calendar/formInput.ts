import type { AppointmentEditRequest } from '../../../api/tasks/calendar.ts'
import { hasValue } from '../../../api/common.ts'
import type { Series } from '../../../api/time/repeats.ts'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import { localTime, parseDay, type Day } from '../../core/time/localTime.ts'
import { secondsPerDay, secondsPerHour, unixNow } from '../../core/time/time.ts'
import { parseCommonFields, parseSeries, readTime } from '../changing/form/formInput.ts'
import type { AppointmentOptions } from './rows.ts'
import { momentsOn, type Moments, type Times } from './times.ts'

/** The content of an appointment. Occurrences of a series share it until one of them is edited. */
export interface Content extends Times {
  calendarID: number | null
  title: string
  text: string
  locationID: number | null
  locExtra: string
  isPublic: 0 | 1
  options: AppointmentOptions
  isTemplate: boolean
}

/** Input of the form, converted for the database. */
export interface AppointmentInput extends Content {
  moments: Moments
  series: Series
  isDraft: boolean
  /** The form of the app sends no observers, so an edited appointment keeps those that it has. */
  keepsObservers: boolean
}

type TimeOptions = AppointmentEditRequest['timeOptions']
type ClockTimes = { start?: string; end?: string }

const maxDays = 366

const noTimes = () => new HttpError(400, 'Please choose when it begins and ends')
const endBeforeStart = () => new HttpError(400, 'The end can’t be before the start.')

/** Parses when an appointment begins and ends. Throws if a time is missing or invalid. */
function parseTimes(time: Partial<TimeOptions>, timezone: string): Times & { firstDay: Day } {
  const isAllDay = 'allDay' in time && time.allDay
  const times = isAllDay ? parseDays(time) : parseClockTimes(time as ClockTimes, timezone)
  if (times.laterDays < 0) throw endBeforeStart()
  if (times.laterDays > maxDays) throw new HttpError(400, 'An appointment can’t last longer than a year')
  return times
}

function parseDays({ startDate, endDate }: { startDate?: string; endDate?: string }): Times & { firstDay: Day } {
  const firstDay = parseDay(startDate)
  const lastDay = parseDay(endDate)
  if (firstDay === undefined || lastDay === undefined) throw noTimes()
  return { isAllDay: 1, firstDay, startSeconds: 0, endSeconds: secondsPerDay - 1, laterDays: lastDay - firstDay }
}

function parseClockTimes(time: ClockTimes, timezone: string): Times & { firstDay: Day } {
  const start = readTime(time.start)
  const end = readTime(time.end)
  if (!start || !end) throw noTimes()
  if (start === end) throw new HttpError(400, 'Start and end time should not be equal!')
  if (end < start) throw endBeforeStart()
  const localStart = localTime(start, timezone)
  const localEnd = localTime(end, timezone)
  return {
    isAllDay: 0,
    firstDay: localStart.day,
    startSeconds: localStart.seconds,
    endSeconds: localEnd.seconds,
    laterDays: localEnd.day - localStart.day,
  }
}

/** Returns default times for a draft or template that has none: the next full hour. */
function defaultTimes(timezone: string) {
  const start = Math.ceil(unixNow() / secondsPerHour) * secondsPerHour
  return parseTimes({ start: `@${start}`, end: `@${start + secondsPerHour}` }, timezone)
}

/** Converts the input of the appointment form for the database. */
export function parseAppointmentInput(
  db: Database,
  request: AppointmentEditRequest,
  timezone: string,
): AppointmentInput {
  const { basicData, stateOptions, timeOptions, editOptions } = request
  const isTemplate = editOptions.type === 'CALENDAR_TEMPLATE'
  const hasTimes = !isTemplate || ('allDay' in timeOptions ? timeOptions.startDate : timeOptions.start)
  const { firstDay, ...times } = hasTimes ? parseTimes(timeOptions, timezone) : defaultTimes(timezone)
  const { options, ...basics } = parseCommonFields(db, request)
  const recipients = { ...options.recipients }
  // 2 means that everybody in the hotel is invited.
  if (Number(basicData.isPublic) === 2) recipients.all = true
  return {
    ...times,
    ...basics,
    moments: momentsOn(firstDay, times, timezone),
    calendarID: Number(basicData.calendarID) || null,
    isPublic: Number(basicData.isPublic) > 0 ? 1 : 0,
    options: {
      ...options,
      recipients,
      finishType: stateOptions.finishType,
      notificationType: basicData.notifyType,
      hasParticipation: hasValue(stateOptions.participation),
    },
    series: parseSeries(timeOptions, firstDay, timezone),
    isTemplate,
    isDraft: isTemplate && !!basicData.isDraft,
    keepsObservers: !request.observers,
  }
}
