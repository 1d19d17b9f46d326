import { applyReplaces } from '@api/texts/catalog.ts'
import { pluralRule } from '@api/texts/plural.ts'
import { beforeEach, describe, expect, it } from 'vitest'
import { liveCatalog } from './catalog.ts'
import { lang } from './lang.ts'

beforeEach(() => {
  liveCatalog.value = {
    ...liveCatalog.value,
    custom: { 'Save-|-': 'Speichern', 'One day-|-%count days': ['Ein Tag', '%count Tage'] },
    sections: { comments: { 'Save-|-': 'Sichern', 'Empty-|-': '' } },
  }
})

it('looks in the section first, then in the common texts, then returns the source text', () => {
  expect(lang.t('Save', 'comments')).toBe('Sichern')
  expect(lang.t('Save', 'tasks')).toBe('Speichern')
  expect(lang.t('Unheard of', 'tasks')).toBe('Unheard of')
  expect(lang.t('Empty', 'comments')).toBe('')
})

it('uses the right plural form, also for texts that the catalog lacks', () => {
  const days = (count: number) => lang.tn('One day', '%count days', count, 'tasks', { '%count': count })
  const hours = (count: number) => lang.tn('One hour', '%count hours', count, 'tasks', { '%count': count })
  expect([days(1), days(5), hours(1), hours(0)]).toEqual(['Ein Tag', '5 Tage', 'One hour', '0 hours'])
})

it('fills placeholders everywhere, the longest name first, and never inside inserted values', () => {
  const values = { '%count': 3, '%counted': '%count $& $1' }
  expect(applyReplaces('%counted: %count and %count', values)).toBe('%count $& $1: 3 and 3')
  expect(applyReplaces('Edit @{}@', 'Lamp')).toBe('Edit Lamp')
})

it('formats numbers with the decimal separator of the language', () => {
  const inGerman = { ...liveCatalog.value, id: 'de_DE.utf8.stavora' }
  expect(lang.number('12.5')).toBe('12.5')
  liveCatalog.value = inGerman
  expect([lang.number(-3.2), lang.number(7), lang.number('')]).toEqual(['-3,2', '7', ''])
})

it('joins lists with the separator of the language', () => {
  expect(lang.list(['鍵', '灯'])).toBe('鍵, 灯')
  liveCatalog.value = { ...liveCatalog.value, id: 'ja_JP.utf8.stavora' }
  expect(lang.list(['鍵', '灯'])).toBe('鍵、灯')
})

it.each([
  ['Status', 'offen', 'Status : offen'],
  ['Status:', 0, 'Status : 0'],
  ['Status :', 'offen', 'Status : offen'],
  ['Wer?', 'Ann', 'Wer? Ann'],
  ['Status', '', 'Status'],
  ['', 'offen', 'offen'],
])('sets the colon between %j and %j as the language does', (label, value, text) => {
  liveCatalog.value = { ...liveCatalog.value, custom: { '%label: %value-|-': '%label : %value' } }
  expect(lang.labelled(label, value)).toBe(text)
})

describe('plural forms', () => {
  it.each([
    ['de', [1, 0, 1, 1, 1, 1]],
    ['fr', [0, 0, 1, 1, 1, 1]],
    ['ja', [1, 1, 1, 1, 1, 1]],
    ['ru', [2, 0, 1, 2, 2, 0]],
    ['cs', [2, 0, 1, 2, 2, 2]],
    ['pl', [2, 0, 1, 2, 2, 2]],
    ['ro', [1, 0, 1, 1, 1, 2]],
  ])('%s', (language, forms) => {
    expect([0, 1, 2, 5, 12, 21].map(pluralRule(language))).toEqual(forms)
  })
})
