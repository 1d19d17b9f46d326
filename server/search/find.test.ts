/*
 * Pages through `findEntries` as a client would: the `next` of a page becomes the `first` of the
 * following call. The rows go straight into the index tables, and a callback decides what is
 * readable, so no real entries are needed.
 */
import { expect, test } from 'vitest'
import { openHotel } from '../testing/fixture.ts'
import { findEntries } from './find.ts'
import { typedWords } from './words.ts'

// In the last case, the first page checks 25 hits and then ten batches of 100. That passes the
// limit of 1000, so it ends empty but with `showMore`, and the second page reaches ID 1.
test.for<[title: string, text: string, hitCount: number, mayRead: (ID: number) => boolean, pageSizes: number[]]>([
  ['contain all hits', 'pillow', 60, () => true, [25, 25, 10]],
  ['contain only hits that the user can read', 'pillow', 60, ID => ID % 2 === 0, [25, 5]],
  ['also continue a search for similar words', 'pilow', 60, () => true, [25, 25, 10]],
  ['also continue a search without one of the words', 'pillow zebra', 60, () => true, [25, 25, 10]],
  ['are short if the user can read next to nothing', 'pillow', 1500, ID => ID === 1, [0, 1]],
])('pages of search results %s', async ([, text, hitCount, mayRead, pageSizes]) => {
  const { db } = (await openHotel()).app
  db.transaction(() => {
    for (let ID = 1; ID <= hitCount; ID++) {
      db.insert('searchPlaces', { ID, kind: 'news', entryID: ID, dayID: 0 })
      db.run("INSERT INTO searchWords (rowid, words) VALUES (?, '!pillow')", ID)
    }
  })
  const query = { text, typed: typedWords(text), quorlIDs: [1, 2], period: {}, byTime: false, mayGuess: true }
  const pages: number[][] = []
  let first: string | undefined
  do {
    const page = await findEntries(db, { ...query, first }, ({ ID }) => (mayRead(ID) ? ID : undefined))
    pages.push(page.found)
    first = page.showMore ? page.next : undefined
  } while (first && pages.length < 10)
  expect(pages.map(page => page.length)).toEqual(pageSizes)
  expect(new Set(pages.flat()).size).toBe(pages.flat().length)
})
