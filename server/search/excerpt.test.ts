/*
 * Turns typed text into words with `typedWords`, passes them to `excerptOf` and compares the whole
 * HTML string, so each case checks the choice of text, the cut, the escaping and the marks
 * together.
 */
import { expect, test } from 'vitest'
import { excerptOf } from './excerpt.ts'
import { typedWords } from './words.ts'

/**
 * 420 characters, so that "pool" starts at 424. Its context begins at 384, in the middle of a
 * word, and the excerpt after the next gap, at 386: "to see here".
 */
const long = 'Nothing to see here. '.repeat(20)

test.each<[typed: string, texts: string[], expected: string]>([
  ['Müller', ['Ask Müller, or <Mueller>'], 'Ask <b>Müller</b>, or &lt;<b>Mueller</b>&gt;'],
  ['eau heizung', ["L'Eau & Fußbodenheizung"], '<b>L&#39;Eau</b> &amp; <b>Fußbodenheizung</b>'],
  ['checkout', ['A late check-out'], 'A late <b>check-out</b>'],
  ['checkin', ['Early check\u2011in'], 'Early <b>check\u2011in</b>'],
  ['wi-fi', ['Bar · With Fiona: wi fi, WiFi'], 'Bar · With Fiona: <b>wi fi</b>, <b>WiFi</b>'],
  ['ac', ['Access to the A/C'], 'Access to the <b>A/C</b>'],
  ['Öl', ['Ölwechsel: old oil, altes Öl'], '<b>Ölwechsel</b>: old oil, altes <b>Öl</b>'],
  ['tap seal', ['The tap', 'A seal for the tap', 'seal'], 'A <b>seal</b> for the <b>tap</b>'],
  ['pool', ['Open from 8', 'Towels'], 'Open from 8'],
  ['pool', [], ''],
  ['毛巾', [`214 · ${'客人需要枕头。'.repeat(30)}请送毛巾。`], `… ${'客人需要枕头。'.repeat(5)}请送<b>毛巾</b>。`],
  ['pool', [`${long}The pool is closed.`], '… to see here. Nothing to see here. The <b>pool</b> is closed.'],
  ['pool', ['x'.repeat(500)], `${'x'.repeat(160)} …`],
])('%s, case %#', (typed, texts, expected) => {
  expect(excerptOf(texts, typedWords(typed))).toBe(expected)
})
