import { parseDay, formatDay, type Day } from '../../api/time/days.ts'
import { HttpError } from '../core/httpError.ts'
import { stringSchema } from '../core/requests/schemas.ts'
import type { Texts } from '../core/texts.ts'
import { periodOf } from '../core/time/period.ts'

/** Parses a day, or throws. */
export function requireDay(text: string): Day {
  const day = parseDay(text)
  if (day === undefined) throw new HttpError(400, 'Please enter a valid date')
  return day
}

/** The period of most reports: its name, and its first and last day. */
export interface RequestedPeriod {
  duration: string
  fromDate: string
  toDate: string
}
export const periodSchema = { duration: stringSchema(40), fromDate: stringSchema(10), toDate: stringSchema(10) }

/**
 * Returns the requested period in Unix seconds, from the beginning of the first day to the end of the last one in this
 * time zone.
 */
export function requirePeriod(timezone: string, { fromDate, toDate }: Partial<RequestedPeriod>): [number, number] {
  const { start, end } = periodOf(timezone, { periodStart: fromDate, periodEnd: toDate })
  if (start === undefined || end === undefined) throw new HttpError(400, 'Please enter a valid date')
  return [start, end]
}

/** Formats days for the reader: "26 Dec 2026", "25–26 Dec 2026". */
export const daysText = ({ locale }: Texts, first: Day, last = first): string =>
  new Intl.DateTimeFormat(locale, { dateStyle: 'medium', timeZone: 'UTC' }).formatRange(
    new Date(formatDay(first)),
    new Date(formatDay(last)),
  )

/** Parses the first and the last day, or throws if they are more than `years` apart. */
export function requireDays(first: string, last: string, years: 1 | 5): [Day, Day] {
  const [from, to] = [requireDay(first), requireDay(last)]
  if (to < from || to - from > years * 366) {
    throw new HttpError(400, 'This is too much at once. Please choose a shorter period.')
  }
  return [from, to]
}
