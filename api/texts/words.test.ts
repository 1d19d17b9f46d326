import { expect, test } from 'vitest'
import { foldWords, otherSpellings } from './words.ts'

test.for([
  ["Anna-Lena O'Brien, 2nd floor", 'anna lena obrien 2nd floor', 'annalena'],
  ['Wi-Fi in room 2-14', 'wi fi in room 2 14', 'wifi'],
  ['Jürgen Großschädl', 'jurgen grossschadl', 'juergen grossschaedl'],
  // The umlaut in two characters, as some systems write it.
  ['Mu\u0308ller’s Łódź', 'mullers lodz', 'mueller'],
  ['Кран — 12', 'кран 12', ''],
  ['غرفة ١٠٥', 'غرفة 105', ''],
  [' - ', '', ''],
])('"%s" becomes "%s", or "%s"', ([text, words, others]) => {
  expect([foldWords(text!).join(' '), otherSpellings(text!).join(' ')]).toEqual([words, others])
})

test('a word without an end takes no time', () => {
  const start = performance.now()
  expect(otherSpellings(`é${'a'.repeat(200_000)}`)).toEqual([])
  expect(performance.now() - start).toBeLessThan(1000)
})
