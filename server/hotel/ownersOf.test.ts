import { expect, test } from 'vitest'
import { ownersOf } from './ownersOf.ts'

const hotel = (name: string, fields = {}) => ({ ID: 1, name, kind: 'hotel', hasRooms: 1 as const, ...fields })
const sea = hotel('Seaview')
const park = hotel('Am Park', { ID: 2 })
const office = hotel('Office', { ID: 3, kind: 'office', hasRooms: 0 })
const empty = hotel('My hotel', { hasRooms: 0 })
const unnamed = hotel('My hotel')
const unreadable = undefined
const none = {}

test.each([
  ['the first hotel takes the first file', [empty], ['Seaview', 'Am Park'], ['My hotel', 'new']],
  ['and waits while one can’t be read, which may be its own', [empty], [unreadable, 'Am Park'], ['', 'mistake']],
  ['whoever began without a name gives one later', [unnamed], ['Seaview'], ['My hotel']],
  ['but not in doubt', [unnamed], ['Seaview', 'Am Park'], ['mistake', 'mistake']],
  ['in any order, however it is written', [sea, park], ['am  park', 'SeaView'], ['Am Park', 'Seaview']],
  ['another hotel opens beside those that are there', [sea], ['Am Park', 'Seaview'], ['new', 'Seaview']],
  ['a new name alone may be an old hotel', [sea, park], ['Seaview', 'Lakeview'], ['Seaview', 'mistake']],
  ['also in the only file', [sea], ['Lakeview'], ['mistake']],
  ['unless the file says so', [sea, park], ['Seaview', 'Lakeview < Am Park'], ['Seaview', 'Am Park']],
  ['which stays there afterwards', [sea, park], ['Seaview < Villa', 'Am Park'], ['Seaview', 'Am Park']],
  [
    'a file that can’t be read opens nothing',
    [sea, park],
    ['Lakeview', unreadable, 'Am Park'],
    ['mistake', '', 'Am Park'],
  ],
  ['nor does it hold up the others', [sea], ['Seaview', unreadable, 'Am Park'], ['Seaview', '', 'new']],
  ['two files of one hotel', [sea], ['Seaview', 'seaview'], ['mistake', 'mistake']],
  ['two files of one new hotel', [sea], ['Seaview', 'Am Park', 'Am Park'], ['Seaview', 'mistake', 'mistake']],
  ['a copy that names the same former hotel', [sea], ['Lake < Seaview', 'Hill < Seaview'], ['mistake', 'mistake']],
  ['the only file needs no name', [sea], [none], ['Seaview']],
  ['of several each needs one', [sea], ['Seaview', none], ['Seaview', 'mistake']],
  ['and the only one of a group', [sea, park], [none], ['mistake']],
  ['a head office never has rooms, and is nobody else', [sea, office], ['Seaview', 'Lake'], ['Seaview', 'mistake']],
])('%s', (_, hotels, names, expected) => {
  const files = names.map(name => {
    if (typeof name !== 'string') return name
    const [own, formerly] = name.split(' < ')
    return { name: own, formerly }
  })
  const owners = ownersOf(files, hotels, 'My hotel')
  expect(
    owners.map(({ hotel: found, mistake }, at) => (files[at] ? (mistake && 'mistake') || (found?.name ?? 'new') : '')),
  ).toEqual(expected)
})
