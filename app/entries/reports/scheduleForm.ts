import { sendsMails } from '@/core/org/quorlGlobals.ts'
import { fixedDateText, getTimeStamp, toDate, toSeconds } from '@/core/time/dateTexts.ts'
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
function timeValues(schedule: ReportTime, today: Day): Partial<ScheduleValues> {
  const { isRepeat, repeatBasis, reportDateTime, reportStartDate } = schedule
  const [date = '', clock = ''] = reportDateTime.split(' ')
  const [hours = 0, minutes = 0] = clock.split(':').map(Number)
  const time = toSeconds(dayToDate(today, hours * 60 + minutes))
  const step = schedule.step || 1

  const isOnce = isRepeat === 'N' || !repeatBasis
  if (isOnce) return { time, step, reportDate: getTimeStamp(date) || null }
  const startDate = getTimeStamp(reportStartDate) || null
  return { time, step, basis: repeatBasis, reportStartDate: startDate, ...dayValues(schedule, date) }
}

/** Returns on which days of the week, month or year a report is created. See `ReportTime` for the stored formats. */
function dayValues({ repeatBasis, repeatDay, repeatDate }: ReportTime, date: string): Partial<ScheduleValues> {
  switch (repeatBasis) {
    case 'weekly':
      // The stored weekdays begin with Monday, those of the form with Sunday.
      return { weekdays: range(0, 6).map(day => repeatDay?.[(day + 6) % 7] === '1') }
    case 'monthly':
      if (!repeatDay) return { repeatDate: Number(repeatDate) }
      return { monthMode: 'weekDay', reportWeek: Number(repeatDate), reportWeekDay: Number(repeatDay) }
    case 'yearly': {
      const [, reportMonth = 1, reportDay = 1] = date.split('-').map(Number)
      return { reportMonth, reportDay }
    }
    default:
      return {}
  }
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
  const { basis } = values
  const time = toDate(values.time)
  const day = dayText(basis === 'once' ? values.reportDate : values.reportStartDate)
  const lacksWeekday = basis === 'weekly' && !values.weekdays.includes(true)
  if (!time || !day || lacksWeekday) return undefined

  const clock = `${formatDate(time, 'HH:mm')}:00`
  if (basis === 'once') return { timeZone, isRepeat: 'N', reportDateTime: `${day} ${clock}` }
  const yearlyDate = `0000-${twoDigits(values.reportMonth)}-${twoDigits(values.reportDay)}`
  const date = basis === 'yearly' ? yearlyDate : '0000-00-00'
  return {
    timeZone,
    isRepeat: 'Y',
    repeatBasis: basis,
    step: values.step,
    reportStartDate: day,
    reportDateTime: `${date} ${clock}`,
    ...repeatedDays(values),
  }
}

/** Returns on which days of the week or month a report is created. See `ReportTime` for the formats. */
function repeatedDays(values: ScheduleValues): Pick<ReportTime, 'repeatDay' | 'repeatDate'> {
  if (values.basis === 'weekly') {
    // The stored weekdays begin with Monday, those of the form with Sunday.
    const [sunday, ...otherDays] = values.weekdays
    return { repeatDay: [...otherDays, sunday].map(Number).join('') }
  }
  if (values.basis !== 'monthly') return {}
  if (values.monthMode === 'fixedDay') return { repeatDate: String(values.repeatDate) }
  return { repeatDate: String(values.reportWeek), repeatDay: String(values.reportWeekDay) }
}

/** Returns the columns that were selected for this report, or by default all columns. */
export function columnsOf(
  { reportFields, filters }: ReportMeta,
  { columns }: ReportOptions,
): ScheduleValues['columns'] {
  if (!columns) return []
  const allColumns = columns.options.map(({ value }) => value)
  // The type of the report decides in which field its columns are stored.
  const storedColumns = columns.name === 'reportFields' ? reportFields : filters?.reportColumns
  if (!storedColumns) return allColumns
  const selectedColumns = storedColumns.map(String)
  return allColumns.filter(column => selectedColumns.includes(String(column)))
}

function daysOf({ duration, fromDate, toDate }: ScheduleValues) {
  if (!duration) return {}
  const isCustom = duration === 'custom'
  return {
    duration,
    fromDate: isCustom ? fixedDateText(fromDate) : '',
    toDate: isCustom ? fixedDateText(toDate) : '',
  }
}

/** Returns the settings of a report with the selected filters and columns. Other settings stay unchanged. */
export function metaOf(
  values: ScheduleValues,
  meta: ReportMeta,
  { reportFilters, columns }: ReportOptions,
): ReportMeta {
  // Filters that the form shows are sent in `reportFilterDetails` instead.
  const otherFilters = Object.entries(meta.filters ?? {}).filter(([key]) => !(key in reportFilters))
  const filters: ReportMeta['filters'] = { ...Object.fromEntries(otherFilters), ...daysOf(values) }
  const newMeta: ReportMeta = { ...meta, filters, reportFilterDetails: filterDetails(reportFilters, values) }
  if (!columns) return newMeta

  // Keep the order in which the columns are offered.
  const allColumns = columns.options.map(({ value }) => value)
  const selectedColumns = allColumns.filter(column => values.columns.includes(column))
  // The type of the report decides in which field its columns are stored.
  if (columns.name === 'reportFields') newMeta.reportFields = selectedColumns.map(String)
  else filters.reportColumns = selectedColumns
  return newMeta
}
