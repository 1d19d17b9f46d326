import { formatDate } from '@/core/time/dates.ts'
import { expect, test } from 'vitest'
import { readDay, readNumber, readTime } from './readTyped.ts'

const thisYear = new Date().getFullYear()

test.each([
  ['24.12.2026', 'DD.MM.YYYY', '2026-12-24'],
  [' 4.3.26 ', 'DD.MM.YYYY', '2026-03-04'],
  ['24.12.', 'DD.MM.YYYY', `${thisYear}-12-24`],
  ['03/04/2026', 'MM/DD/YYYY', '2026-03-04'],
  ['03/04/2026', 'DD/MM/YYYY', '2026-04-03'],
  ['2026-12-24', 'DD.MM.YYYY', '2026-12-24'],
  ['31.02.2026', 'DD.MM.YYYY', undefined],
  ['soon', 'DD.MM.YYYY', undefined],
])('the day "%s" in %s', (text, format, day) => {
  const date = readDay(text, format)
  expect(date && formatDate(date, 'YYYY-MM-DD')).toBe(day)
})

test.each([
  ['9', [9, 0]],
  ['930', [9, 30]],
  ['0930', [9, 30]],
  ['9.30', [9, 30]],
  ['23:59', [23, 59]],
  ['9:30 pm', [21, 30]],
  ['12 AM', [0, 0]],
  ['24:00', undefined],
  ['9:5', undefined],
  ['13 pm', undefined],
])('the time "%s"', (text, time) => {
  const read = readTime(text)
  expect(read && [read.hours, read.minutes]).toEqual(time)
})

test.each<[text: string, english: number | null, german?: number | null]>([
  ['58,500', 58_500, 58.5],
  ['58.700', 58.7, 58_700],
  ['58.7', 58.7],
  ['12,50', 12.5],
  ['0,125', 0.125],
  ['0.125', 0.125],
  ['1,234,567', 1_234_567],
  ['4321,500', 4321.5],
  ['−18', -18],
  ['1.234,50', 1234.5],
  ['1,234.567', 1234.567],
  ["1'234.5", 1234.5],
  ['-1 234', -1234],
  ['.5', 0.5],
  ['', null],
  ['12 50', NaN],
  ['1.2.3', NaN],
  ['1e3', NaN],
])('the number "%s"', (text, english, german = english) => {
  expect([readNumber(text, ','), readNumber(text, '.')]).toEqual([english, german])
})
