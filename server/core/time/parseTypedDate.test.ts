import { expect, test } from 'vitest'
import { formatDay } from '../../../api/time/days.ts'
import { dateOrderOf, parseTypedDate, type DateOrder } from './parseTypedDate.ts'

test.each<[text: string, order: DateOrder, day: string | undefined]>([
  ['2026-12-25', 'mdy', '2026-12-25'],
  ['20261225', 'dmy', '2026-12-25'],
  ['2026-12-25T14:00:00', 'dmy', '2026-12-25'],
  ['25.12.2026 00:00', 'mdy', '2026-12-25'],
  ['4.5.27', 'ymd', '2027-05-04'],
  ['04/05/2027', 'dmy', '2027-05-04'],
  ['04/05/2027', 'mdy', '2027-04-05'],
  ['04/05/2027 3:00 PM', 'ymd', '2027-05-04'],
  ['27-05-04', 'ymd', '2027-05-04'],
  ['12/25/2026', 'dmy', '2026-12-25'],
  ['25/12/2026', 'mdy', '2026-12-25'],
  ['25-Dec-26', 'mdy', '2026-12-25'],
  ['25-Dec-26', 'ymd', '2026-12-25'],
  ['Fri, December 25, 2026', 'dmy', '2026-12-25'],
  ['Mi. 3. März 2027', 'dmy', '2027-03-03'],
  ['29.2.2027', 'dmy', undefined],
  ['25.12.', 'dmy', undefined],
  ['tomorrow', 'dmy', undefined],
])('%s in a hotel that writes %s', (text, order, day) => {
  const read = parseTypedDate(text, order)
  expect(read && formatDay(read)).toBe(day)
})

test('the date order depends on the language and the country', () => {
  expect(dateOrderOf('en_US.utf8.stavora', 'America/New_York')).toBe('mdy')
  expect(dateOrderOf('', 'Europe/London')).toBe('dmy')
  expect(dateOrderOf('de_DE.utf8.stavora', 'America/New_York')).toBe('dmy')
  expect(dateOrderOf('sv_SE.utf8.stavora', 'Europe/Stockholm')).toBe('ymd')
})
