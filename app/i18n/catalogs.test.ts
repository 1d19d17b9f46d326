import { expect, it } from 'vitest'
import { catalogIDs, readCatalog } from './catalogFiles.ts'
import { neededEntries, ownLanguages } from './neededEntries.ts'
import { faultOf } from './faults.ts'
import { gapsIn } from './gaps.ts'
import { declared, hasGap, wholeCode, written, type LookedUp } from './lookedUp.ts'

it('knows every word that is put together from pieces', () => {
  const fits = ({ text, section }: LookedUp) => {
    const pattern = new RegExp(`^${text.replace(/\$\{.*?\}/g, '\\w+')}$`)
    return declared.some(one => one.section === section && pattern.test(one.text))
  }
  expect(
    written()
      .filter(one => one.section && hasGap(one) && !fits(one))
      .map(({ section, text }) => `${section}: ${text}`),
  ).toEqual([])
})

const entries = neededEntries()

it('misses no sentence that stands in the code, and so "npm run texts -- --drop" keeps it', () => {
  const known = new Set(entries.map(({ key }) => key))
  const code = wholeCode()
  const unknown = Object.keys(readCatalog(ownLanguages[1]!).custom).filter(key => !known.has(key))
  const sentences = unknown.map(key => key.split('-|-')[0]!).filter(text => text.includes(' '))
  expect(sentences.filter(text => code.includes(text))).toEqual([])
})

/** Whoever adds a text writes the English and the German one; before a release, "npm run texts -- --complete" asks for all. */
const canWait = ['is missing', 'is still English', 'is still formal']

it.each(catalogIDs)('%s has nothing wrong ("npm run texts" adds what is new)', id => {
  const gaps = gapsIn(readCatalog(id), entries)
  const told = gaps.filter(({ fault }) =>
    ownLanguages.includes(id) ? fault !== 'is still English' : !canWait.includes(fault),
  )
  expect(told.map(({ entry, fault }) => `${entry.key} ${fault}`)).toEqual([])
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
  // 21 is shown with the first form, and so is 0 in French.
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
  expect(faultOf(language, english, text) ?? '').toMatch(fault ? new RegExp(`^${fault}`) : /^$/)
})
