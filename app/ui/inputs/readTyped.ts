import { getDateFromFormat, parseDate } from '@/core/time/dates.ts'

/** The day that somebody typed, in the quorl's format or any other usual one. */
export function readDay(text: string, format: string): Date | undefined {
  const typed = text.trim().replace(/[.,/-]+$/, '')
  if (!typed) return undefined
  const withoutYear = format.replace(/\W*y+\W*/i, '')
  const time = getDateFromFormat(typed, format) || getDateFromFormat(typed, withoutYear)
  const date = time ? new Date(time) : parseDate(typed, /^d/i.test(format))
  return date && new Date(date.getFullYear(), date.getMonth(), date.getDate())
}

export interface TimeOfDay {
  hours: number
  minutes: number
}

/** "9", "930", "9.30", "09:30" and "9:30 pm". */
export function readTime(text: string): TimeOfDay | undefined {
  const [, first, second = '0', half] = /^\s*(\d{1,2})(?:\D?(\d{2}))?\s*(?:([ap])\.?m\.?)?\s*$/i.exec(text) ?? []
  if (!first) return undefined
  const clock = Number(first)
  const hours = half ? (clock % 12) + (half.toLowerCase() === 'p' ? 12 : 0) : clock
  const minutes = Number(second)
  return hours < 24 && minutes < 60 && (!half || clock <= 12) ? { hours, minutes } : undefined
}

/** The number that somebody typed, with a comma or a point; NaN when it is none, null when there is nothing. */
export function readNumber(text: string): number | null {
  const typed = text.trim()
  if (!typed) return null
  return /^[-+]?\d*[.,]?\d+$|^[-+]?\d+[.,]$/.test(typed) ? Number(typed.replace(',', '.')) : Number.NaN
}
