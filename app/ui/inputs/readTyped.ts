import { getDateFromFormat, parseDate } from '@/core/time/dates.ts'
import { lang } from '@/i18n/lang.ts'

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

/**
 * The number that somebody typed, NaN when it is none, null when there is nothing. "58,500" is many in English and few
 * in German. What can't group digits is the decimal sign, whichever of the two it is.
 */
export function readNumber(text: string, groupingSign = lang.groupingSign()): number | null {
  const typed = text.trim().replace(/^[−–]/, '-')
  if (!typed) return null
  const signs = typed.match(/[.,]/g) ?? []
  // The first of several can only group, in any language.
  const grouping = signs.length > 1 ? signs[0] : groupingSign
  const isBelowOne = /^[-+]?0[.,]/.test(typed)
  // Whoever groups does so from the first thousand on.
  const groups = new RegExp(`^([-+]?\\d{1,3})((?:[${grouping}\\s'’]\\d{3})+)(?!\\d)`)
  const plain = isBelowOne ? typed : typed.replace(groups, (_, first, rest) => first + rest.replace(/\D/g, ''))
  return /^[-+]?(\d+[.,]?\d*|[.,]\d+)$/.test(plain) ? Number(plain.replace(',', '.')) : Number.NaN
}
