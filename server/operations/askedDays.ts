import { readDay, writeDay, type Day } from '../../api/time/days.ts'
import { Refusal } from '../core/refusal.ts'
import { text } from '../core/requests/schemas.ts'
import type { Texts } from '../core/texts.ts'
import { periodOf } from '../core/time/period.ts'

/** A day as requests name it. */
export function requireDay(text: string): Day {
  const day = readDay(text)
  if (day === undefined) throw new Refusal(400, 'Please enter a valid date')
  return day
}

/** What most reports are asked for: a period by name. Its days come along. */
export interface AskedPeriod {
  duration: string
  fromDate: string
  toDate: string
}
export const askedPeriod = { duration: text(40), fromDate: text(10), toDate: text(10) }

/** From the first day's midnight to that after the last one, on these clocks. */
export function requirePeriod(timezone: string, { fromDate, toDate }: Partial<AskedPeriod>): [number, number] {
  const { start, end } = periodOf(timezone, { periodStart: fromDate, periodEnd: toDate })
  if (start === undefined || end === undefined) throw new Refusal(400, 'Please enter a valid date')
  return [start, end]
}

/** As the reader writes them: "26 Dec 2026", "25–26 Dec 2026". */
export const daysText = ({ locale }: Texts, first: Day, last = first): string =>
  new Intl.DateTimeFormat(locale, { dateStyle: 'medium', timeZone: 'UTC' }).formatRange(
    new Date(writeDay(first)),
    new Date(writeDay(last)),
  )

/** The first and the last day, if no more than so many years lie between them. */
export function requireDays(first: string, last: string, years: 1 | 5): [Day, Day] {
  const [from, to] = [requireDay(first), requireDay(last)]
  if (to < from || to - from > years * 366) {
    throw new Refusal(400, 'This is too much at once. Please choose a shorter period.')
  }
  return [from, to]
}
