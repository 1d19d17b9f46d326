import { expect, test } from 'vitest'
import { matchHotels } from './matchHotels.ts'

const hotel = (name: string, fields = {}) => ({ ID: 1, name, kind: 'hotel', hasRooms: 1 as const, ...fields })
const sea = hotel('Seaview')
const park = hotel('Am Park', { ID: 2 })
const office = hotel('Office', { ID: 3, kind: 'office', hasRooms: 0 })
const empty = hotel('My hotel', { hasRooms: 0 })
const unnamed = hotel('My hotel')
const unreadable = undefined
const none = {}

test.each([
  ['an empty hotel takes the first file', [empty], ['Seaview', 'Am Park'], ['My hotel', 'new']],
  ['an empty hotel waits while an unreadable file may be its own', [empty], [unreadable, 'Am Park'], ['', 'mistake']],
  ['a hotel without a name gets one later', [unnamed], ['Seaview'], ['My hotel']],
  [
    'a hotel without a name gets none from several new files',
    [unnamed],
    ['Seaview', 'Am Park'],
    ['mistake', 'mistake'],
  ],
  [
    'order, spaces and capitals of the names do not matter',
    [sea, park],
    ['am  park', 'SeaView'],
    ['Am Park', 'Seaview'],
  ],
  ['a new name beside all known ones opens a new hotel', [sea], ['Am Park', 'Seaview'], ['new', 'Seaview']],
  ['a new name may be the missing hotel', [sea, park], ['Seaview', 'Lakeview'], ['Seaview', 'mistake']],
  ['a new name in the only file may be the known hotel', [sea], ['Lakeview'], ['mistake']],
  [
    'a new name with the previous one belongs to the known hotel',
    [sea, park],
    ['Seaview', 'Lakeview < Am Park'],
    ['Seaview', 'Am Park'],
  ],
  ['the previous name may stay in the file', [sea, park], ['Seaview < Villa', 'Am Park'], ['Seaview', 'Am Park']],
  [
    'an unreadable file may be the missing hotel, so no new one opens',
    [sea, park],
    ['Lakeview', unreadable, 'Am Park'],
    ['mistake', '', 'Am Park'],
  ],
  [
    'an unreadable file does not affect others if no hotel is missing',
    [sea],
    ['Seaview', unreadable, 'Am Park'],
    ['Seaview', '', 'new'],
  ],
  ['two files for one hotel', [sea], ['Seaview', 'seaview'], ['mistake', 'mistake']],
  ['two files for one new hotel', [sea], ['Seaview', 'Am Park', 'Am Park'], ['Seaview', 'mistake', 'mistake']],
  ['two files with the same previous name', [sea], ['Lake < Seaview', 'Hill < Seaview'], ['mistake', 'mistake']],
  ['a single file for a single hotel needs no name', [sea], [none], ['Seaview']],
  ['each of several files needs a name', [sea], ['Seaview', none], ['Seaview', 'mistake']],
  ['a single file for one of several hotels needs a name', [sea, park], [none], ['mistake']],
  ['a head office without rooms cannot become a hotel', [sea, office], ['Seaview', 'Lake'], ['Seaview', 'mistake']],
])('%s', (_, hotels, names, expected) => {
  const files = names.map(name => {
    if (typeof name !== 'string') return name
    const [own, formerly] = name.split(' < ')
    return { name: own, formerly }
  })
  const owners = matchHotels(files, hotels, 'My hotel')
  expect(
    owners.map(({ hotel: found, mistake }, at) => (files[at] ? (mistake && 'mistake') || (found?.name ?? 'new') : '')),
  ).toEqual(expected)
})
