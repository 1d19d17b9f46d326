import { foldWords } from '../../api/texts/words.ts'
import type { Database } from '../core/data/database.ts'
import { findKind } from '../entries/entryKinds.ts'
import { plainText } from '../entries/richText.ts'
import { findPeople } from './people.ts'
import type { Findable } from '../entries/searchable.ts'
import { endingsOf, wordsOf } from './words.ts'

/** So many entries of one second have a place in the order of time. */
const perSecond = 2 ** 20

/** Every ID from this time on is at least this. */
export const firstID = (time: number) => Math.floor(time) * perSecond

/** What is there to find of these entries, whatever their kind. */
export function findables(db: Database, kind: string, IDs: number[], enough?: number): Findable[] {
  if (kind === 'user') return findPeople(db, IDs)
  const found = findKind(kind)?.search?.findables(db, IDs, enough) ?? []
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

/** So many are read and written anew in a few milliseconds. */
const fewAtOnce = 25

/**
 * Lets the index know what has changed. Belongs to the end of every transaction. Tells whether there is more than `most`
 * to learn.
 */
export function followChanges(db: Database, most = fewAtOnce): boolean {
  const changed = db.all<{ kind: string; entryID: number }>('SELECT kind, entryID FROM searchChanges LIMIT ?', most)
  if (!changed.length) return false
  db.transaction(() => {
    for (const [kind, group] of Map.groupBy(changed, one => one.kind)) {
      const IDs = group.map(({ entryID }) => entryID)
      write(db, kind, IDs)
      const list = JSON.stringify(IDs)
      db.run('DELETE FROM searchChanges WHERE kind = ? AND entryID IN (SELECT value FROM json_each(?))', kind, list)
    }
  })
  return changed.length === most
}

function write(db: Database, kind: string, IDs: number[]) {
  const former = db.all<{ ID: number; place: string }>(
    `SELECT ID, entryID || ' ' || dayID AS place FROM searchPlaces
     WHERE kind = ? AND entryID IN (SELECT value FROM json_each(?))`,
    kind,
    JSON.stringify(IDs),
  )
  const known = new Map(former.map(({ ID, place }) => [place, ID]))
  const rows = findables(db, kind, IDs).map(one => {
    const ID = known.get(`${one.ID} ${one.dayID}`)
    const isInPlace = ID !== undefined && Math.floor(ID / perSecond) === one.time
    return { one, ID: isInPlace ? ID : undefined }
  })
  const kept = new Set(rows.map(row => row.ID))
  for (const { ID } of former) {
    db.run('DELETE FROM searchWords WHERE rowid = ?', ID)
    if (!kept.has(ID)) db.run('DELETE FROM searchPlaces WHERE ID = ?', ID)
  }
  // In any other order the index would write each word to the disk by itself.
  rows
    .map(({ one, ID }) => ({ one, ID: ID ?? addPlace(db, kind, one) }))
    .sort((a, b) => a.ID - b.ID)
    .forEach(({ one, ID }) => writeWords(db, ID, one))
}

function addPlace(db: Database, kind: string, { ID, dayID, time }: Findable): number {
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

function writeWords(db: Database, ID: number, { list, quorlIDs, codes, title, names, texts }: Findable) {
  const first = wordsOf([title, ...names].join(' '))
  const others = wordsOf(texts.join(' '))
  const words = [
    ...[list, ...quorlIDs].map(inPlace),
    ...codes.map(asCode),
    ...first.map(inTitle),
    ...others,
    ...endingsOf([...first, ...others]).map(asEnding),
  ]
  db.run('INSERT INTO searchWords (rowid, words) VALUES (?, ?)', ID, words.join(' '))
}

/** The list and the quorls that something belongs to. */
export const inPlace = (place: string | number) => `@${foldWords(String(place)).join('')}`
/** A room or a device by its whole name, an entry by "#" and its number. */
export const asCode = (text: string) => `#${/^\s*#/.test(text) ? '#' : ''}${foldWords(text).join('')}`
/** Of the title, and of the names of place and category. Words of other texts have no sign. */
export const inTitle = (word: string) => `!${word}`
/** A later part of a long word. */
export const asEnding = (word: string) => `~${word}`
