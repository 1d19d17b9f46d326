import { formatDate } from '@/core/time/dates.ts'
import { lang } from '@/i18n/lang.ts'
import { expect, test, vi } from 'vitest'
import { parseTypedDay, parseTypedNumber, readTime } from './parseTyped.ts'

const german = 'Januar Februar März April Mai Juni Juli August September Oktober November Dezember'.split(' ')

test.each<[text: string, format: string, day?: string, isPlanned?: boolean]>([
  ['24.12.2026', 'DD.MM.YYYY', '2026-12-24'],
  [' 4.3.26 ', 'DD.MM.YYYY', '2026-03-04'],
  ['24.12.', 'DD.MM.YYYY', '2026-12-24'],
  ['15.1.', 'DD.MM.YYYY', '2027-01-15'],
  ['1.7.', 'DD.MM.YYYY', '2026-07-01'],
  ['1.7.', 'DD.MM.YYYY', '2027-07-01', true],
  ['1.11.', 'DD.MM.YYYY', '2026-11-01', true],
  ['3/4', 'MM/DD/YYYY', '2027-03-04'],
  ['03/04/2026', 'MM/DD/YYYY', '2026-03-04'],
  ['03/04/2026', 'DD/MM/YYYY', '2026-04-03'],
  ['24/12/2026', 'MM/DD/YYYY', '2026-12-24'],
  ['2026-12-24', 'DD.MM.YYYY', '2026-12-24'],
  ['12-24', 'YYYY-MM-DD', '2026-12-24'],
  ['150127', 'DD.MM.YYYY', '2027-01-15'],
  ['3.4.62', 'DD.MM.YYYY', '1962-04-03'],
  ['3.4.45', 'DD.MM.YYYY', '2045-04-03'],
  ['3.4.2062', 'DD.MM.YYYY', '2062-04-03'],
  ['01152027', 'MM/DD/YYYY', '2027-01-15'],
  ['15. Januar', 'DD.MM.YYYY', '2027-01-15'],
  ['3 Mär 2027', 'DD.MM.YYYY', '2027-03-03'],
  ['December 24, 2026', 'DD.MM.YYYY', '2026-12-24'],
  ['31.02.2026', 'DD.MM.YYYY'],
  ['24.12.206', 'DD.MM.YYYY'],
  ['24', 'DD.MM.YYYY'],
  ['soon', 'DD.MM.YYYY'],
  ['15. Soon', 'DD.MM.YYYY'],
])('on 25.12.2026, parses "%s" with the format %s as %s', (text, format, day, isPlanned) => {
  vi.useFakeTimers({ now: new Date(2026, 11, 25, 12) })
  vi.spyOn(lang, 'monthList').mockReturnValue(german)
  const date = parseTypedDay(text, format, isPlanned)
  expect(date && formatDate(date, 'YYYY-MM-DD HH:mm:ss')).toBe(day && `${day} 00:00:00`)
})

test.each([
  ['9', [9, 0]],
  ['930', [9, 30]],
  ['0930', [9, 30]],
  ['9.30', [9, 30]],
  ['23:59', [23, 59]],
  ['9:30 pm', [21, 30]],
  ['9 Uhr', [9, 0]],
  ['17h', [17, 0]],
  ['17h30', [17, 30]],
  ['12 AM', [0, 0]],
  ['24:00', undefined],
  ['9:5', undefined],
  ['13 pm', undefined],
])('parses the time "%s"', (text, time) => {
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
  ['٤٫٥', 4.5],
  ['', null],
  ['12 50', NaN],
  ['1.2.3', NaN],
  ['1e3', NaN],
])('parses the number "%s"', (text, english, german = english) => {
  expect([parseTypedNumber(text, ','), parseTypedNumber(text, '.')]).toEqual([english, german])
})
