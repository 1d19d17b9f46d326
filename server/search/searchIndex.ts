import { foldWords } from '../../api/texts/words.ts'
import type { Database } from '../core/data/database.ts'
import { findKind } from '../entries/entryKinds.ts'
import { plainText } from '../entries/richText.ts'
import { searchablePeople } from './people.ts'
import type { SearchItem } from '../entries/searchable.ts'
import { endingsOf, wordsOf } from './words.ts'

/** IDs in the search index begin with the time of the entry. This many are available for each second. */
const idsPerSecond = 2 ** 20

/** Returns the lowest ID in the search index for entries from this time on, in Unix seconds. */
export const firstID = (time: number) => Math.floor(time) * idsPerSecond

/** Returns the searchable texts of these entries, including their comments. */
export function readSearchables(db: Database, kind: string, IDs: number[], enough?: number): SearchItem[] {
  if (kind === 'user') return searchablePeople(db, IDs)
  const items = findKind(kind)?.search?.searchItems(db, IDs, enough) ?? []
  const commentTexts = readComments(db, kind, IDs)
  if (!commentTexts.size) return items
  return items.map(item => {
    const comments = commentTexts.get(`${item.ID} ${item.dayID}`) ?? []
    return { ...item, texts: [...item.texts, ...comments] }
  })
}

/** Returns the plain texts of all comments, by the ID of the entry and the `dayID`: "12 0". */
function readComments(db: Database, kind: string, IDs: number[]): Map<string, string[]> {
  const rows = db.all<{ place: string; text: string; contentType: string }>(
    `SELECT entryID || ' ' || dayID AS place, text, contentType
     FROM commentThreads JOIN comments ON threadID = commentThreads.ID
     WHERE kind = ? AND entryID IN (SELECT value FROM json_each(?)) ORDER BY comments.ID`,
    kind,
    JSON.stringify(IDs),
  )
  const commentTexts = new Map<string, string[]>()
  for (const { place, text, contentType } of rows) {
    const texts = commentTexts.get(place) ?? []
    texts.push(contentType === 'text/html' ? plainText(text) : text)
    commentTexts.set(place, texts)
  }
  return commentTexts
}

/** Number of entries that are indexed at a time. This takes a few milliseconds. */
const defaultBatchSize = 25

/**
 * Updates the search index with what has changed, up to `batchSize` entries. Call this at the end of every transaction.
 * Returns true if there may be more.
 */
export function updateSearchIndex(db: Database, batchSize = defaultBatchSize): boolean {
  const changedEntries = db.all<{ kind: string; entryID: number }>(
    'SELECT kind, entryID FROM searchChanges LIMIT ?',
    batchSize,
  )
  if (!changedEntries.length) return false
  db.transaction(() => {
    for (const [kind, entriesOfKind] of Map.groupBy(changedEntries, entry => entry.kind)) {
      const IDs = entriesOfKind.map(({ entryID }) => entryID)
      indexEntries(db, kind, IDs)
      db.run(
        'DELETE FROM searchChanges WHERE kind = ? AND entryID IN (SELECT value FROM json_each(?))',
        kind,
        JSON.stringify(IDs),
      )
    }
  })
  return changedEntries.length === batchSize
}

/** Replaces the texts of these entries in the search index. Those that no longer exist are removed from it. */
function indexEntries(db: Database, kind: string, IDs: number[]) {
  const previousRows = db.all<{ ID: number; place: string }>(
    `SELECT ID, entryID || ' ' || dayID AS place FROM searchPlaces
     WHERE kind = ? AND entryID IN (SELECT value FROM json_each(?))`,
    kind,
    JSON.stringify(IDs),
  )
  const previousIDs = new Map(previousRows.map(({ ID, place }) => [place, ID]))
  const items = readSearchables(db, kind, IDs)
  // An ID in the index begins with the time of the entry, so an entry keeps it as long as its time is the same.
  const keptIDs = new Map<SearchItem, number>()
  for (const item of items) {
    const previousID = previousIDs.get(`${item.ID} ${item.dayID}`)
    const hasSameTime = previousID !== undefined && Math.floor(previousID / idsPerSecond) === item.time
    if (hasSameTime) keptIDs.set(item, previousID)
  }

  const allKeptIDs = new Set(keptIDs.values())
  for (const { ID } of previousRows) {
    db.run('DELETE FROM searchWords WHERE rowid = ?', ID)
    if (!allKeptIDs.has(ID)) db.run('DELETE FROM searchPlaces WHERE ID = ?', ID)
  }
  // Insert the rows by ascending ID: in any other order, the index would write each word to the disk separately.
  const newRows = items.map(item => ({ item, ID: keptIDs.get(item) ?? addPlace(db, kind, item) }))
  newRows.sort((a, b) => a.ID - b.ID)
  for (const { item, ID } of newRows) insertWords(db, ID, item)
}

/** Adds an entry to the index without its words, and returns its ID there: the next free one for its time. */
function addPlace(db: Database, kind: string, { ID, dayID, time }: SearchItem): number {
  const { lastInsertRowid } = db.run(
    `INSERT INTO searchPlaces (ID, kind, entryID, dayID)
     VALUES (coalesce((SELECT max(ID) FROM searchPlaces WHERE ID BETWEEN ?1 AND ?2), ?1) + 1, ?3, ?4, ?5)`,
    firstID(time),
    firstID(time + 1) - 1,
    kind,
    ID,
    dayID,
  )
  return Number(lastInsertRowid)
}

function insertWords(db: Database, ID: number, { list, quorlIDs, codes, title, names, texts }: SearchItem) {
  const titleWords = wordsOf([title, ...names].join(' '))
  const otherWords = wordsOf(texts.join(' '))
  const terms = [
    ...[list, ...quorlIDs].map(scopeTerm),
    ...codes.map(codeTerm),
    ...titleWords.map(titleTerm),
    ...otherWords,
    ...endingsOf([...titleWords, ...otherWords]).map(endingTerm),
  ]
  db.run('INSERT INTO searchWords (rowid, words) VALUES (?, ?)', ID, terms.join(' '))
}

/** The search term for the list or the hotel of an entry. */
export const scopeTerm = (place: string | number) => `@${foldWords(String(place)).join('')}`
/** The term for the whole name of a location, such as "214", or for "#" and the number of an entry. */
export const codeTerm = (text: string) => `#${/^\s*#/.test(text) ? '#' : ''}${foldWords(text).join('')}`
/**
 * The term for a word in the title, or in the name of the location, the category or a tag. Words of other texts have no
 * prefix.
 */
export const titleTerm = (word: string) => `!${word}`
/** The term for an ending of a long word: see `endingsOf`. */
export const endingTerm = (word: string) => `~${word}`
