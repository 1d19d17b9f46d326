import type { AppointmentEditRequest } from '../../../api/calendar.ts'
import { hasValue } from '../../../api/common.ts'
import { isMeant, type Series } from '../../../api/repeats.ts'
import type { Database } from '../../core/database.ts'
import { localTime, readDay, type Day } from '../../core/localTime.ts'
import { Refusal } from '../../core/refusal.ts'
import { day as secondsOfDay, hour, unixNow } from '../../core/time.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { chosen, nodeHere, readFlags, readReminders, readTags, readTime, readTitle } from '../changing/saving.ts'
import type { AppointmentOptions } from './rows.ts'

/** By the clocks of the hotel, in seconds since midnight. */
export interface Times {
  isAllDay: 0 | 1
  startSeconds: number
  endSeconds: number
  /** It ends so many days after it begins. */
  laterDays: number
}

/** What a form says, in the words of the database. */
export interface Wish extends Times {
  calendarID: number | null
  title: string
  text: string
  locationID: number | null
  locExtra: string
  isPublic: 0 | 1
  options: AppointmentOptions
  series: Series
  isTemplate: boolean
  isDraft: boolean
}

type TimeOptions = AppointmentEditRequest['timeOptions']

const longest = 366

const noTimes = () => new Refusal(400, 'Please choose when it begins and ends')

function readTimes(time: Partial<TimeOptions>, timezone: string): Times & { firstDay: Day } {
  if ('allDay' in time && time.allDay) {
    const [first, last] = [readDay(time.startDate), readDay(time.endDate)]
    if (first === undefined || last === undefined) throw noTimes()
    return checked({
      isAllDay: 1,
      firstDay: first,
      startSeconds: 0,
      endSeconds: secondsOfDay - 1,
      laterDays: last - first,
    })
  }
  const { start, end } = time as { start?: string; end?: string }
  const [from, to] = [readTime(start), readTime(end)]
  if (!from || !to) throw noTimes()
  if (from === to) throw new Refusal(400, 'Start and end time should not be equal!')
  if (to < from) throw new Refusal(400, 'It ends before it begins')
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
  if (times.laterDays < 0) throw new Refusal(400, 'It ends before it begins')
  if (times.laterDays > longest) throw new Refusal(400, 'An appointment lasts a year at most')
  return times
}

/** What has no times yet, as a draft, begins with the next hour. */
function usualTimes(timezone: string) {
  const start = Math.ceil(unixNow() / hour) * hour
  return readTimes({ start: `@${start}`, end: `@${start + hour}` }, timezone)
}

function readSeries(time: Partial<TimeOptions>, firstDay: Day, timezone: string): Series {
  const { repeatEndDate, dayOfWeek = [], dayInMonth = null } = time
  const type = time.repeatType ?? 'noRepeat'
  if (type === 'noRepeat') return { type, rate: 1, dayOfWeek: [], firstDay, lastDay: null }
  const end = readTime(repeatEndDate)
  const lastDay = readDay(repeatEndDate) ?? (end ? localTime(end, timezone).day : null)
  if (lastDay !== null && lastDay < firstDay) throw new Refusal(400, 'The last repeat lies before the first')
  const rate = Math.min(1000, Math.max(1, Math.round(Number(time.rate)) || 1))
  const fits = isMeant({ type, firstDay, dayInMonth })
  return { type, rate, dayOfWeek, firstDay, lastDay, dayInMonth: fits ? dayInMonth : null }
}

export function readWish(db: Database, request: AppointmentEditRequest, timezone: string): Wish {
  const { basicData, stateOptions, timeOptions, notificationOptions, editOptions } = request
  const quorlID = Number(basicData.quorlID)
  const isTemplate = editOptions.type === 'CALENDAR_TEMPLATE'
  const hasTimes = !isTemplate || ('allDay' in timeOptions ? timeOptions.startDate : timeOptions.start)
  const { firstDay, ...times } = hasTimes ? readTimes(timeOptions, timezone) : usualTimes(timezone)
  const recipients = chosen(db, quorlID, request.recipients)
  return {
    ...times,
    calendarID: Number(basicData.calendarID) || null,
    title: readTitle(basicData.head),
    text: cleanHtml(basicData.text ?? ''),
    locationID: nodeHere(db, quorlID, basicData.locationID),
    locExtra: basicData.location ?? '',
    isPublic: Number(basicData.isPublic) > 0 ? 1 : 0,
    options: {
      recipients: Number(basicData.isPublic) === 2 ? { ...recipients, all: true } : recipients,
      observers: chosen(db, quorlID, request.observers),
      tags: readTags(basicData.tags),
      finishType: stateOptions.finishType,
      notificationType: basicData.notifyType,
      notificationConfig: readFlags(basicData.notificationConfig),
      reminder: readReminders(notificationOptions),
      hasParticipation: hasValue(stateOptions.participation),
      recipientEdit: hasValue(stateOptions.recipientEdit),
      templateID: Number(basicData.templateID) || undefined,
    },
    series: readSeries(timeOptions, firstDay, timezone),
    isTemplate,
    isDraft: isTemplate && !!basicData.isDraft,
  }
}
