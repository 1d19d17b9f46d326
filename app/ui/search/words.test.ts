import { otherSpellings } from '@api/texts/words.ts'
import { expect, test } from 'vitest'
import { findWords, foldText } from './words.ts'

const entries = [
  ['Jürgen Müller', 'Caretaker Technical service'],
  ['Anna-Lena Öztürk', 'Kitchen'],
  ['Ben O’Brien', 'Night porter Müller Hotel'],
  ['Front Office', ''],
  ['Jürgen Großschädl', ''],
  ['Room 10', 'Floor 1'],
  ['Room 101', 'Floor 1'],
  ['Room 210', 'Floor 2'],
  ['Old 302', 'Floor 3'],
  ['302', 'Floor 3'],
  ['王小明', '客房夜班'],
].map(([name = '', more = '']) => ({ name, title: foldText(name), more: foldText(`${more} ${otherSpellings(name)}`) }))

test.each<[typed: string, found: string[]]>([
  ['muller', ['Jürgen Müller', 'Ben O’Brien']],
  ['Mueller', ['Jürgen Müller']],
  ['MÜLL jür', ['Jürgen Müller']],
  ['lena oz', ['Anna-Lena Öztürk']],
  ["o'brien", ['Ben O’Brien']],
  ['brien', ['Ben O’Brien']],
  ['grosssch', ['Jürgen Großschädl']],
  ['fic', ['Front Office']],
  ['10', ['Room 10', 'Room 101', 'Room 210']],
  ['floor 1 room 101', ['Room 101']],
  ['Zimmer 210', ['Room 210']],
  ['302', ['302', 'Old 302']],
  ['porter kitchen', []],
  ['小明 夜班', ['王小明']],
  [' - ', entries.map(({ name }) => name)],
])('"%s" finds %j', (typed, found) => {
  expect(findWords(entries, typed).map(({ name }) => name)).toEqual(found)
})
