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
  const found = findKind(kind)?.search?.searchItems(db, IDs, enough) ?? []
  const comments = commentsOf(db, kind, IDs)
  if (!comments.size) return found
  return found.map(one => ({ ...one, texts: [...one.texts, ...(comments.get(`${one.ID} ${one.dayID}`) ?? [])] }))
}

function commentsOf(db: Database, kind: string, IDs: number[]): Map<string, string[]> {
  const rows = db.all<{ place: string; text: string; contentType: string }>(
    `SELECT entryID || ' ' || dayID AS place, text, contentType
     FROM commentThreads JOIN comments ON threadID = commentThreads.ID
     WHERE kind = ? AND entryID IN (SELECT value FROM json_each(?)) ORDER BY comments.ID`,
    kind,
    JSON.stringify(IDs),
  )
  const read = ({ text, contentType }: (typeof rows)[number]) => (contentType === 'text/html' ? plainText(text) : text)
  return new Map([...Map.groupBy(rows, row => row.place)].map(([place, group]) => [place, group.map(read)]))
}

/** Number of entries that are indexed at a time. This takes a few milliseconds. */
const defaultBatchSize = 25

/**
 * Updates the search index with what has changed, up to `batchSize` entries. Call this at the end of every transaction.
 * Returns true if there may be more.
 */
export function updateSearchIndex(db: Database, batchSize = defaultBatchSize): boolean {
  const changed = db.all<{ kind: string; entryID: number }>(
    'SELECT kind, entryID FROM searchChanges LIMIT ?',
    batchSize,
  )
  if (!changed.length) return false
  db.transaction(() => {
    for (const [kind, group] of Map.groupBy(changed, one => one.kind)) {
      const IDs = group.map(({ entryID }) => entryID)
      indexEntries(db, kind, IDs)
      const list = JSON.stringify(IDs)
      db.run('DELETE FROM searchChanges WHERE kind = ? AND entryID IN (SELECT value FROM json_each(?))', kind, list)
    }
  })
  return changed.length === batchSize
}

function indexEntries(db: Database, kind: string, IDs: number[]) {
  const previousRows = db.all<{ ID: number; place: string }>(
    `SELECT ID, entryID || ' ' || dayID AS place FROM searchPlaces
     WHERE kind = ? AND entryID IN (SELECT value FROM json_each(?))`,
    kind,
    JSON.stringify(IDs),
  )
  const known = new Map(previousRows.map(({ ID, place }) => [place, ID]))
  const rows = readSearchables(db, kind, IDs).map(one => {
    const ID = known.get(`${one.ID} ${one.dayID}`)
    const isInPlace = ID !== undefined && Math.floor(ID / idsPerSecond) === one.time
    return { one, ID: isInPlace ? ID : undefined }
  })
  const keptIDs = new Set(rows.map(row => row.ID))
  for (const { ID } of previousRows) {
    db.run('DELETE FROM searchWords WHERE rowid = ?', ID)
    if (!keptIDs.has(ID)) db.run('DELETE FROM searchPlaces WHERE ID = ?', ID)
  }
  // Insert the rows by ascending ID: in any other order, the index would write each word to the disk separately.
  rows
    .map(({ one, ID }) => ({ one, ID: ID ?? addPlace(db, kind, one) }))
    .sort((a, b) => a.ID - b.ID)
    .forEach(({ one, ID }) => insertWords(db, ID, one))
}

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
  const first = wordsOf([title, ...names].join(' '))
  const otherWords = wordsOf(texts.join(' '))
  const words = [
    ...[list, ...quorlIDs].map(scopeTerm),
    ...codes.map(codeTerm),
    ...first.map(titleTerm),
    ...otherWords,
    ...endingsOf([...first, ...otherWords]).map(endingTerm),
  ]
  db.run('INSERT INTO searchWords (rowid, words) VALUES (?, ?)', ID, words.join(' '))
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
