import type { DateFormatSetting } from '../../api/org/directory.ts'
import type { DateOrder } from '../core/time/parseTypedDate.ts'

/** Examples by which the hotel file specifies its date format. */
export const dateExamples: Record<DateOrder, string> = { dmy: '25.12.2026', mdy: '12/25/2026', ymd: '2026-12-25' }

const patterns: Record<DateOrder, [date: string, dateonly: string]> = {
  dmy: ['DD.MM.YYYY', 'DD.MM.'],
  mdy: ['MM/DD/YYYY', 'MM/DD'],
  ymd: ['YYYY-MM-DD', 'MM-DD'],
}

/** Returns the date format of the app for this order of day, month and year. */
export function dateFormatOf(order: DateOrder): DateFormatSetting {
  const [date, dateonly] = patterns[order]
  const time = 'HH:mm'
  return {
    key: order,
    name: date,
    example: dateExamples[order],
    formats: { date, time, datetime: `${date} ${time}`, dateonly },
  }
}
