import { sendsMails } from '@/core/org/quorlGlobals.ts'
import { getDateText, getTimeStamp, toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { formatDate, dayToDate } from '@/core/time/dates.ts'
import { range } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import { localTime } from '@api/time/localTime.ts'
import type {
  RepeatBasis,
  ReportFiltersAnswer,
  ReportMeta,
  ReportOutput,
  ReportSchedule,
  ReportTime,
} from '@api/entries/reports.ts'
import { filterDetails } from './filterFields.ts'
import { recipientsOf } from './scheduleTexts.ts'

/** The filters and columns that a report type offers. */
export type ReportOptions = Pick<ReportFiltersAnswer, 'reportFilters' | 'columns'>

export interface ChosenArticle {
  ID: Id
  name: string
}

/**
 * Values of the schedule form. Dates and times are in the schedule's time zone, but stored as if they were in that of
 * this device.
 */
export interface ScheduleValues {
  reportName: string
  /** Type of the report. It also determines whether the report is a PDF. */
  reportType: string
  /** Name of the period that each report covers. */
  duration: string | null
  fromDate: number | null
  toDate: number | null
  basis: 'once' | RepeatBasis
  step: number
  /** Date of a report that is created only once. */
  reportDate: number | null
  reportStartDate: number | null
  time: number | null
  /** The selected weekdays, beginning with Sunday. */
  weekdays: boolean[]
  monthMode: 'fixedDay' | 'weekDay'
  repeatDate: number
  reportWeek: number
  /** Monday is 1. */
  reportWeekDay: number
  reportDay: number
  reportMonth: number
  outputAs: ReportOutput
  recipients: string[]
  article: ChosenArticle | null
  /** Empty if the type has no selectable columns. */
  columns: (string | number)[]
}

const defaultDelayMinutes = 5

export function newSchedule(timeZone: string, now = Date.now() / 1000): ScheduleValues {
  // In the schedule's time zone, it may already be another day.
  const { day, seconds } = localTime(now + defaultDelayMinutes * 60, timeZone)
  return {
    reportName: '',
    reportType: '',
    duration: null,
    fromDate: null,
    toDate: null,
    basis: 'once',
    step: 1,
    reportDate: toSeconds(dayToDate(day)),
    reportStartDate: toSeconds(dayToDate(day + 1)),
    time: toSeconds(dayToDate(day, Math.floor(seconds / 60))),
    weekdays: range(0, 6).map(day => day === 1),
    monthMode: 'fixedDay',
    repeatDate: 1,
    reportWeek: 1,
    reportWeekDay: 1,
    reportDay: 1,
    reportMonth: 1,
    outputAs: sendsMails() ? 'email' : 'analytics',
    recipients: [],
    article: null,
    columns: [],
  }
}

export function periodOf({ filters = {} }: ReportMeta): Pick<ScheduleValues, 'duration' | 'fromDate' | 'toDate'> {
  const { duration, fromDate, toDate } = filters
  const isCustom = duration === 'custom'
  return {
    duration: duration || null,
    fromDate: (isCustom && getTimeStamp(fromDate)) || null,
    toDate: (isCustom && getTimeStamp(toDate)) || null,
  }
}

/** Converts a stored schedule to form values. If it lacks a value, the default of a new schedule is used. */
function timeValues({ isRepeat, repeatBasis, step, repeatDay, repeatDate, ...time }: ReportTime, today: Day) {
  const [date = '', clock = ''] = time.reportDateTime.split(' ')
  const [hours = 0, minutes = 0] = clock.split(':').map(Number)
  const common = { time: toSeconds(dayToDate(today, hours * 60 + minutes)), step: step || 1 }
  if (isRepeat === 'N' || !repeatBasis) return { ...common, reportDate: getTimeStamp(date) || null }
  const often = { ...common, basis: repeatBasis, reportStartDate: getTimeStamp(time.reportStartDate) || null }
  if (repeatBasis === 'weekly') {
    // The stored weekdays begin with Monday, those of the form with Sunday.
    return { ...often, weekdays: range(0, 6).map(day => repeatDay?.[(day + 6) % 7] === '1') }
  }
  if (repeatBasis === 'monthly') {
    return repeatDay
      ? {
          ...often,
          monthMode: 'weekDay' as const,
          reportWeek: Number(repeatDate),
          reportWeekDay: Number(repeatDay),
        }
      : { ...often, repeatDate: Number(repeatDate) }
  }
  const [, reportMonth = 1, reportDay = 1] = date.split('-').map(Number)
  return repeatBasis === 'yearly' ? { ...often, reportMonth, reportDay } : often
}

export const valuesOf = (schedule: ReportSchedule, today: Day): Partial<ScheduleValues> => ({
  reportName: schedule.reportName,
  reportType: schedule.reportType,
  outputAs: schedule.outputAs,
  recipients: recipientsOf(schedule),
  ...periodOf(schedule.meta ?? {}),
  ...timeValues(schedule, today),
})

const twoDigits = (number: number) => String(number).padStart(2, '0')
const dayText = (time: number | null) => {
  const date = toDate(time)
  return date && formatDate(date, 'YYYY-MM-DD')
}

/** Converts form values to a schedule. Undefined if dates or time are missing. */
export function timeOf(values: ScheduleValues, timeZone: string): ReportTime | undefined {
  const { basis, monthMode } = values
  const time = toDate(values.time)
  const day = dayText(basis === 'once' ? values.reportDate : values.reportStartDate)
  if (!time || !day || (basis === 'weekly' && !values.weekdays.includes(true))) return undefined
  const clock = `${formatDate(time, 'HH:mm')}:00`
  if (basis === 'once') return { timeZone, isRepeat: 'N', reportDateTime: `${day} ${clock}` }

  const date =
    basis === 'yearly' ? `0000-${twoDigits(values.reportMonth)}-${twoDigits(values.reportDay)}` : '0000-00-00'
  const often: ReportTime = {
    timeZone,
    isRepeat: 'Y',
    repeatBasis: basis,
    step: values.step,
    reportStartDate: day,
    reportDateTime: `${date} ${clock}`,
  }
  if (basis === 'weekly') {
    const [sunday, ...others] = values.weekdays
    return { ...often, repeatDay: [...others, sunday].map(Number).join('') }
  }
  if (basis !== 'monthly') return often
  return monthMode === 'fixedDay'
    ? { ...often, repeatDate: String(values.repeatDate) }
    : { ...often, repeatDate: String(values.reportWeek), repeatDay: String(values.reportWeekDay) }
}

/** Returns the columns that were selected for this report, or by default all columns. */
export function columnsOf(
  { reportFields, filters }: ReportMeta,
  { columns }: ReportOptions,
): ScheduleValues['columns'] {
  if (!columns) return []
  const chosen = (columns.name === 'reportFields' ? reportFields : filters?.reportColumns)?.map(String)
  return columns.options.map(({ value }) => value).filter(value => chosen?.includes(String(value)) ?? true)
}

function daysOf({ duration, fromDate, toDate }: ScheduleValues) {
  if (!duration) return {}
  const isCustom = duration === 'custom'
  return {
    duration,
    fromDate: isCustom ? getDateText(fromDate, '', true) : '',
    toDate: isCustom ? getDateText(toDate, '', true) : '',
  }
}

/** Returns the settings of a report with the selected filters and columns. Other settings stay unchanged. */
export function metaOf(
  values: ScheduleValues,
  meta: ReportMeta,
  { reportFilters, columns }: ReportOptions,
): ReportMeta {
  // Keep the order in which the columns are offered.
  const chosen = columns?.options.map(({ value }) => value).filter(value => values.columns.includes(value))
  const otherFilters = Object.entries(meta.filters ?? {}).filter(([key]) => !(key in reportFilters))
  const isField = columns?.name === 'reportFields'
  return {
    ...meta,
    filters: {
      ...Object.fromEntries(otherFilters),
      ...daysOf(values),
      ...(chosen && !isField && { reportColumns: chosen }),
    },
    ...(chosen && isField && { reportFields: chosen.map(String) }),
    reportFilterDetails: filterDetails(reportFilters, values),
  }
}
