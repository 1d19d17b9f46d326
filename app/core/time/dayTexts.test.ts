import { liveCatalog } from '@/i18n/catalog.ts'
import { dayOf } from '@api/days.ts'
import { expect, it } from 'vitest'
import { dateWords, narrowWeekday, weekdayAndDate } from './dayTexts.ts'

it.each([
  ['en_US', 'Tuesday, 24 February', '24 February 2026', 'Tue'],
  ['de_DE', 'Dienstag, 24. Februar', '24. Februar 2026', 'Di'],
  ['ru_RU', 'вторник, 24 февраля', '24 февраля 2026 г.', 'вт'],
  ['ja_JP', '2月24日火曜日', '2026年2月24日', '火'],
])('writes a date as people who read %s do', (language, ...texts) => {
  liveCatalog.value = { ...liveCatalog.value, id: `${language}.utf8.stavora` }
  const day = dayOf({ year: 2026, month: 2, dayOfMonth: 24 })
  expect([weekdayAndDate(day), dateWords(day, true), narrowWeekday(2)]).toEqual(texts)
})
