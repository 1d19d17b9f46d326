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
}

type TimeOptions = AppointmentEditRequest['timeOptions']

const maxDays = 366

const noTimes = () => new HttpError(400, 'Please choose when it begins and ends')

function parseTimes(time: Partial<TimeOptions>, timezone: string): Times & { firstDay: Day } {
  if ('allDay' in time && time.allDay) {
    const [first, last] = [parseDay(time.startDate), parseDay(time.endDate)]
    if (first === undefined || last === undefined) throw noTimes()
    return checked({
      isAllDay: 1,
      firstDay: first,
      startSeconds: 0,
      endSeconds: secondsPerDay - 1,
      laterDays: last - first,
    })
  }
  const { start, end } = time as { start?: string; end?: string }
  const [from, to] = [readTime(start), readTime(end)]
  if (!from || !to) throw noTimes()
  if (from === to) throw new HttpError(400, 'Start and end time should not be equal!')
  if (to < from) throw new HttpError(400, 'The end is before the start.')
  const [first, last] = [localTime(from, timezone), localTime(to, timezone)]
  return checked({
    isAllDay: 0,
    firstDay: first.day,
    startSeconds: first.seconds,
    endSeconds: last.seconds,
    laterDays: last.day - first.day,
  })
}

function checked<One extends Times>(times: One): One {
  if (times.laterDays < 0) throw new HttpError(400, 'The end is before the start.')
  if (times.laterDays > maxDays) throw new HttpError(400, 'An appointment lasts a year at most')
  return times
}

/** Returns default times for a draft or template that has none: the next full hour. */
function defaultTimes(timezone: string) {
  const start = Math.ceil(unixNow() / secondsPerHour) * secondsPerHour
  return parseTimes({ start: `@${start}`, end: `@${start + secondsPerHour}` }, timezone)
}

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
  return {
    ...times,
    ...basics,
    moments: momentsOn(firstDay, times, timezone),
    calendarID: Number(basicData.calendarID) || null,
    isPublic: Number(basicData.isPublic) > 0 ? 1 : 0,
    options: {
      ...options,
      recipients: { ...options.recipients, ...(Number(basicData.isPublic) === 2 && { all: true }) },
      finishType: stateOptions.finishType,
      notificationType: basicData.notifyType,
      hasParticipation: hasValue(stateOptions.participation),
    },
    series: parseSeries(timeOptions, firstDay, timezone),
    isTemplate,
    isDraft: isTemplate && !!basicData.isDraft,
  }
}
