import { liveCatalog } from '@/i18n/catalog.ts'
import { readCatalog } from '@/i18n/catalogFiles.ts'
import { lang } from '@/i18n/lang.ts'
import { dayOf } from '@api/time/days.ts'
import { filledCatalog } from '@api/texts/filledCatalog.ts'
import { pluralRule } from '@api/texts/plural.ts'
import { expect, it } from 'vitest'
import { dateWords, narrowWeekday, weekdayAndDate } from './dayTexts.ts'
import { relativeTime, timeSpan } from './relativeTime.ts'

it.each([
  ['en_US', 'Tuesday, 24 February', '24 February 2026', 'Tue'],
  ['de_DE', 'Dienstag, 24. Februar', '24. Februar 2026', 'Di'],
  ['ru_RU', 'вторник, 24 февраля', '24 февраля 2026 г.', 'вт'],
  ['ja_JP', '2月24日火曜日', '2026年2月24日', '火'],
])('writes dates in the format of %s', (language, ...texts) => {
  liveCatalog.value = { ...liveCatalog.value, id: `${language}.utf8.stavora` }
  const day = dayOf({ year: 2026, month: 2, dayOfMonth: 24 })
  expect([weekdayAndDate(day), dateWords(day, true), narrowWeekday(2)]).toEqual(texts)
})

// Node.js supports these languages, but writes them slightly differently: "ხუთშაბათი, 24 დეკემბერი, 2026" and "jučer".
it.each([
  ['ka_GE', 'ხუთშაბათი, 24 დეკემბერი 2026', '3 საათის წინ', 'გუშინ', '8 სთ', '12\u00a0500,5'],
  ['bs_BA', 'četvrtak, 24. decembar 2026.', 'prije 3 sata', 'juče', '8 č', '12.500,5'],
])('does not depend on the browser for %s, which it may not support', (language, ...texts) => {
  const id = `${language}.utf8.stavora`
  liveCatalog.value = { ...filledCatalog(id, readCatalog), pluralCat: pluralRule(id) }
  const day = dayOf({ year: 2026, month: 12, dayOfMonth: 24 })
  expect([
    weekdayAndDate(day, { withYear: true }),
    relativeTime(-3, 'hour'),
    relativeTime(-1, 'day'),
    timeSpan(8, 'hour', 'narrow'),
    lang.amount(12_500.5, 1),
  ]).toEqual(texts)
})
