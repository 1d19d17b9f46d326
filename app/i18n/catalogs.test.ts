import { expect, it } from 'vitest'
import { catalogIDs, readCatalog } from './catalogFiles.ts'
import { requiredEntries, developerLanguages } from './requiredEntries.ts'
import { translationError } from './translationError.ts'
import { findCatalogErrors } from './catalogErrors.ts'
import { declaredTexts, isBuiltFromPieces, wholeCode, writtenTexts, type LookedUpText } from './lookedUpTexts.ts'

it('every key that is built from pieces is declared', () => {
  const fits = ({ text, section }: LookedUpText) => {
    const pattern = new RegExp(`^${text.replace(/\$\{.*?\}/g, '\\w+')}$`)
    return declaredTexts.some(one => one.section === section && pattern.test(one.text))
  }
  expect(
    writtenTexts()
      .filter(one => one.section && isBuiltFromPieces(one) && !fits(one))
      .map(({ section, text }) => `${section}: ${text}`),
  ).toEqual([])
})

const entries = requiredEntries()

it('finds every use of a translated sentence, so that "npm run texts -- --drop" keeps it', () => {
  const usedKeys = new Set(entries.map(({ key }) => key))
  const code = wholeCode()
  const unknown = Object.keys(readCatalog(developerLanguages[1]!).custom).filter(key => !usedKeys.has(key))
  const sentences = unknown.map(key => key.split('-|-')[0]!).filter(text => text.includes(' '))
  expect(sentences.filter(text => code.includes(text))).toEqual([])
})

/**
 * New texts come in English and German. Other languages may lack them until the release, when "npm run texts --
 * --complete" checks all.
 */
const canWait = ['is missing', 'is still English', 'is still formal']

it.each(catalogIDs)('%s has no errors ("npm run texts" adds new texts)', id => {
  const gaps = findCatalogErrors(readCatalog(id), entries)
  const relevantGaps = gaps.filter(({ fault }) =>
    developerLanguages.includes(id) ? fault !== 'is still English' : !canWait.includes(fault),
  )
  expect(relevantGaps.map(({ entry, fault }) => `${entry.key} ${fault}`)).toEqual([])
})

const comments = ['One comment', '%count comments']

it.each<[language: string, english: string[], text: string | string[], fault: string]>([
  ['de', ['Save'], 'Sichern', ''],
  ['de', ['Save'], ' ', 'is empty'],
  ['de', comments, ['Ein Kommentar', '%count Kommentare'], ''],
  ['de', comments, '%count Kommentare', 'needs 2 forms, and has 1'],
  ['de', comments, ['Ein Kommentar', 'Kommentare'], 'needs the placeholders "%count"'],
  ['de', ['Hello %name'], 'Hallo %nam', 'needs the placeholders "%name"'],
  ['de', ['By '], 'Von', 'begins or ends with other blanks'],
  ['de', ['Save'], '<b>Sichern</b>', 'has a tag'],
  // The first form is also used for 21 in Russian, and for 0 in French.
  [
    'ru',
    comments,
    ['Один комментарий', '%count комментария', '%count комментариев'],
    'needs the placeholders "%count"',
  ],
  ['ru', comments, ['%count комментарий', '%count комментария', '%count комментариев'], ''],
  ['fr', comments, ['Un commentaire', '%count commentaires'], 'needs the placeholders "%count"'],
  ['pl', comments, ['Jeden komentarz', '%count komentarze', '%count komentarzy'], ''],
  ['ru', ['Tasks'], 'Зaдачи', 'mixes scripts in "Зaдачи"'],
  ['el', ['PDF file'], 'Αρχείο PDF', ''],
  ['ja', ['Scan NFC'], 'NFCをスキャン', ''],
  ['sr', ['Tasks'], 'Задаци', 'mixes scripts in "З"'],
])('%s: %j as %j', (language, english, text, fault) => {
  expect(translationError(language, english, text) ?? '').toMatch(fault ? new RegExp(`^${fault}`) : /^$/)
})
