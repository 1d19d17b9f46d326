import { parseTypedDate, type DateOrder } from '../core/time/parseTypedDate.ts'
import { dateExamples } from './dateFormat.ts'

/** Optional settings in the hotel file. Missing ones are reset to their defaults. */
export interface OptionalSettings {
  /** Six hexadecimal digits. */
  color?: string
  /** The path of a picture, relative to the hotel file. Once the picture is stored, its URL. */
  logo?: string
  /** Names of the calendars, separated by commas. */
  calendars?: string
  dates?: string
  /** Minutes until phones are locked. */
  lock?: string
  /** The date of the privacy policy, as it is written in the hotel file. */
  policy?: string
}

/** Whether a cell contains a date as a number of days, as spreadsheets store it. */
const isDayNumber = (text: string) => /^\d{5}$/.test(text)

/** If the spreadsheet has converted the example to a date, its original format is unknown: use the default. */
function parseDateOrder(text: string): string | undefined {
  if (isDayNumber(text)) return 'usual'
  return (Object.keys(dateExamples) as DateOrder[]).find(order => dateExamples[order] === text)
}

/** Day 0 of spreadsheets, as days since 1970. */
const spreadsheetEpoch = -25_569
export const parseDate = (text: string, order: DateOrder) =>
  isDayNumber(text) ? Number(text) + spreadsheetEpoch : parseTypedDate(text, order)

type ParseCell = (text: string) => string | undefined

/**
 * The optional rows of the hotel file by their first cell: the setting, how its value is parsed, and the error if it is
 * invalid.
 */
export const optionalRows: [string, [keyof OptionalSettings, ParseCell, string]][] = [
  ['colour', ['color', text => /^#?([\da-f]{6})$/i.exec(text)?.[1]?.toLowerCase(), 'is no colour such as #0b6b62']],
  ['logo', ['logo', text => text, '']],
  ['calendars', ['calendars', text => text, '']],
  ['dates', ['dates', parseDateOrder, `is none of ${Object.values(dateExamples).join(', ')}`]],
  ['lockphonesafter', ['lock', text => /^([1-9]\d{0,3})( min.*)?$/i.exec(text)?.[1], 'is no number of minutes']],
  [
    'privacypolicyof',
    ['policy', text => (parseDate(text, 'dmy') === undefined ? undefined : text), 'is no date such as 2026-12-25'],
  ],
]
