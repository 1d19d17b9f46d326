import { expect, test } from 'vitest'
import { foldWords, otherSpellings } from './words.ts'

test.for([
  ["Anna-Lena O'Brien, 2nd floor", 'anna lena obrien 2nd floor', 'annalena'],
  ['Wi-Fi in room 2-14', 'wi fi in room 2 14', 'wifi'],
  ['Jürgen Großschädl', 'jurgen grossschadl', 'juergen grossschaedl'],
  // An umlaut as a letter and a combining mark, as some systems store it.
  ['Mu\u0308ller’s Łódź', 'mullers lodz', 'mueller'],
  ['Кран — 12', 'кран 12', ''],
  ['غرفة ١٠٥', 'غرفة 105', ''],
  [' - ', '', ''],
])('"%s" has the words "%s", also spelled "%s"', ([text, words, others]) => {
  expect([foldWords(text!).join(' '), otherSpellings(text!).join(' ')]).toEqual([words, others])
})

test('a very long word is processed quickly', () => {
  const start = performance.now()
  expect(otherSpellings(`é${'a'.repeat(200_000)}`)).toEqual([])
  expect(performance.now() - start).toBeLessThan(1000)
})
