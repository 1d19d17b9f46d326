import { expect, test } from 'vitest'
import { findCatalog, languageTag } from './catalogIDs.ts'

const ids =
  'de_DE.utf8.salvora de_DE.utf8.stavora_du de_DE.utf8.stavora en_US.utf8.stavora ka_GE.utf8.stavora nn_NO.utf8.stavora pt_PT.utf8.stavora zh_CN.utf8.stavora zh_TW.utf8.stavora'
const all = ids.split(' ')

test.each([
  [['de-AT', 'en'], 'de_DE.utf8.stavora'],
  [['fi', 'EN-gb'], 'en_US.utf8.stavora'],
  [['nb-NO'], 'nn_NO.utf8.stavora'],
  [['no'], 'nn_NO.utf8.stavora'],
  [['pt-BR'], 'pt_PT.utf8.stavora'],
  [['zh'], 'zh_CN.utf8.stavora'],
  [['zh-HK'], 'zh_TW.utf8.stavora'],
  [['zh-Hant'], 'zh_TW.utf8.stavora'],
  [['zh-Hans-HK'], 'zh_CN.utf8.stavora'],
  // Kabyle (kab) must not match Georgian (ka).
  [['kab', 'fi'], undefined],
])('a device with languages %j gets %s', (wanted, id) => expect(findCatalog(wanted, all)).toBe(id))

test('language tags are those that browsers use', () => {
  expect(
    ['de_DE.utf8.stavora_du', 'nn_NO.utf8.stavora', 'sr_RS.utf8.stavora', 'zh_TW.utf8.stavora'].map(languageTag),
  ).toEqual(['de-DE', 'nb-NO', 'sr-Latn-RS', 'zh-Hant-TW'])
})
