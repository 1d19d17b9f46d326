import { dateOf, weekOf, type Day } from '../days.ts'

/** What days are put together into, where figures are told over time. */
export const stretches = ['day', 'week', 'month', 'year'] as const
export type Stretch = (typeof stretches)[number]

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** The name of the one that holds a day, as answers have it: "24.12.2026", "52.2026", "12.2026" or "2026". */
export function stretchOf(stretch: Stretch, day: Day): string {
  if (stretch === 'week') {
    const { week, year } = weekOf(day)
    return `${week}.${year}`
  }
  const { year, month, dayOfMonth } = dateOf(day)
  const parts = { day: [twoDigits(dayOfMonth), twoDigits(month), year], month: [twoDigits(month), year], year: [year] }
  return parts[stretch].join('.')
}
