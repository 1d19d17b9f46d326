import { expect, test } from 'vitest'
import { lookUpIn, type CatalogFile } from './catalog.ts'
import { filledCatalog } from './filledCatalog.ts'
import { pluralRule } from './plural.ts'

const names = { MONTH: ['I'], SHORTMONTH: ['I'], DAY: ['S'], SHORTDAY: ['S'] }
const catalogs: Record<string, Omit<CatalogFile, 'id'>> = {
  'en_US.utf8.stavora': {
    DATETIME_FORMATS: names,
    custom: { 'doneTaskState-|-': 'Done', 'days-|-': 'Days', 'One like-|-%count likes': ['One', '%count'] },
    sections: { statistic: { 'days-|-': 'days', 'sort_state-|-': 'State' } },
  },
  'ru_RU.utf8.stavora': { DATETIME_FORMATS: names, custom: { 'days-|-': 'Дни' }, sections: {} },
  'de_DE.utf8.stavora': {
    DATETIME_FORMATS: names,
    custom: { 'Your name-|-': 'Ihr Name', 'Save-|-': 'Speichern' },
    sections: { comments: { 'Save-|-': 'Sichern' } },
  },
  'fr_FR.utf8.stavora': { DATETIME_FORMATS: names, custom: { 'Why?-|-': 'Dire « oui » : pourquoi ?' }, sections: {} },
  'de_DE.utf8.stavora_du': { base: 'de_DE.utf8.stavora', custom: { 'Your name-|-': 'Dein Name' }, sections: {} },
}
const textsIn = (id: string) => {
  const catalog = filledCatalog(id, one => ({ id: one, ...catalogs[one]! }))
  return { ...lookUpIn(() => ({ ...catalog, pluralCat: pluralRule(id) })), catalog }
}

test('a catalog only contains what differs from its base', () => {
  const { t, catalog } = textsIn('de_DE.utf8.stavora_du')
  expect([t('Your name', 'user'), t('Save', 'tasks'), t('Save', 'comments')]).toEqual([
    'Dein Name',
    'Speichern',
    'Sichern',
  ])
  expect(catalog).toMatchObject({ id: 'de_DE.utf8.stavora_du', DATETIME_FORMATS: names })
})

test('English replaces missing texts, with English plural forms', () => {
  const { t, tn } = textsIn('ru_RU.utf8.stavora')
  expect([t('doneTaskState', 'tasks'), t('days', 'statistic'), t('sort_state', 'statistic')]).toEqual([
    'Done',
    'Дни',
    'State',
  ])
  const likes = (count: number) => tn('One like', '%count likes', count, 'news', { '%count': count })
  expect([1, 21].map(likes)).toEqual(['One like', '21 likes'])
})

test('in French, non-breaking spaces precede punctuation marks', () => {
  expect(textsIn('fr_FR.utf8.stavora').t('Why?', 'tasks')).toBe('Dire «\u00A0oui\u00A0»\u00A0: pourquoi\u00A0?')
})
