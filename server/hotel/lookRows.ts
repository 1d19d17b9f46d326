import { dayOf, type DateOrder } from '../core/time/dayOf.ts'
import { dateExamples } from './dateFormat.ts'

/** What the file says of the hotel besides. What it doesn't say is as usual. */
export interface Look {
  /** Six hexadecimal digits. */
  color?: string
  /** A picture, as seen from the file; later its address. */
  logo?: string
  /** Names, with commas between them. */
  calendars?: string
  dates?: string
  /** After so many minutes. */
  lock?: string
  /** The day of the privacy policy, as it is written there. */
  policy?: string
}

/** As a spreadsheet hands over what it knows as a date. */
const isCounted = (text: string) => /^\d{5}$/.test(text)

/** A spreadsheet shows such a date as is usual where it runs. */
const readOrder = (text: string) =>
  isCounted(text) ? 'usual' : (Object.keys(dateExamples) as DateOrder[]).find(one => dateExamples[one] === text)

/** Spreadsheets count days from here. */
const firstDay = -25_569
export const readDate = (text: string, order: DateOrder) =>
  isCounted(text) ? Number(text) + firstDay : dayOf(text, order)

type ReadCell = (text: string) => string | undefined

/** By their first cell: what each row tells, how it is read, and what is wrong with it otherwise. */
export const lookRows: [string, [keyof Look, ReadCell, string]][] = [
  ['colour', ['color', text => /^#?([\da-f]{6})$/i.exec(text)?.[1]?.toLowerCase(), 'is no colour such as #0b6b62']],
  ['logo', ['logo', text => text, '']],
  ['calendars', ['calendars', text => text, '']],
  ['dates', ['dates', readOrder, `is none of ${Object.values(dateExamples).join(', ')}`]],
  ['lockphonesafter', ['lock', text => /^([1-9]\d{0,3})( min.*)?$/i.exec(text)?.[1], 'is no number of minutes']],
  [
    'privacypolicyof',
    ['policy', text => (readDate(text, 'dmy') === undefined ? undefined : text), 'is no date such as 2026-12-25'],
  ],
]
