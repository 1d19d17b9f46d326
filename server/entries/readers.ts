import type { Database } from '../core/data/database.ts'
import { unixNow } from '../core/time/time.ts'
import type { Entry, EntryPlace } from './entry.ts'
import { notificationsChanged, settle } from './telling/happenings.ts'

const placeOf = ({ kind, ID, dayID }: EntryPlace) => [kind, ID, dayID] as const

export interface ReaderRow {
  userID: number
  firstReadTime: number
  /** 0 when unread. */
  readTime: number
  isLiker: 0 | 1
  isObserver: 0 | 1
  isIgnorer: 0 | 1
  hasArchived: 0 | 1
}

export const readerRow = (db: Database, entry: EntryPlace, userID: number) =>
  db.get<ReaderRow>(
    'SELECT * FROM entryReaders WHERE kind = ? AND entryID = ? AND dayID = ? AND userID = ?',
    ...placeOf(entry),
    userID,
  )

/** Keeps what somebody made of an entry for herself. */
export const setReader = (
  db: Database,
  entry: EntryPlace,
  userID: number,
  field: 'isLiker' | 'isObserver' | 'isIgnorer' | 'hasArchived',
  value: boolean,
) =>
  db.run(
    `INSERT INTO entryReaders (kind, entryID, dayID, userID, ${field}) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET ${field} = excluded.${field}`,
    ...placeOf(entry),
    userID,
    value ? 1 : 0,
  )

/**
 * What was for all is private now: whoever has only followed it reads nothing more of it, unless she was chosen to. To be
 * called in the transaction that closes it.
 */
export function closeToFollowers(
  db: Database,
  entry: EntryPlace,
  mayRead: (userID: number) => boolean,
  chosen: number[] = [],
) {
  const followers = db.all<{ userID: number }>(
    'SELECT userID FROM entryReaders WHERE kind = ? AND entryID = ? AND dayID = ? AND isObserver = 1',
    ...placeOf(entry),
  )
  for (const { userID } of followers.filter(one => !chosen.includes(one.userID))) {
    // As long as she follows it, she may read it for that alone.
    setReader(db, entry, userID, 'isObserver', false)
    if (mayRead(userID)) setReader(db, entry, userID, 'isObserver', true)
    else settle(db, entry, userID)
  }
}

/** Who mutes a day of a series, or hears of it again, means those that follow, too. */
export const setIgnorer = (db: Database, days: EntryPlace[], userID: number, value: boolean) =>
  db.transaction(() => {
    for (const day of days) setReader(db, day, userID, 'isIgnorer', value)
  })

/** A new day of a series is muted by those who have muted the one before. */
export const takeOverIgnorers = (db: Database, { kind, ID, dayID }: EntryPlace) =>
  db.run(
    `INSERT OR IGNORE INTO entryReaders (kind, entryID, dayID, userID, isIgnorer)
     SELECT kind, entryID, ?3, userID, 1 FROM entryReaders
     WHERE kind = ?1 AND entryID = ?2 AND isIgnorer = 1 AND dayID = (
       SELECT max(dayID) FROM entryReaders WHERE kind = ?1 AND entryID = ?2 AND dayID < ?3)`,
    kind,
    ID,
    dayID,
  )

/**
 * Somebody looks at the entry, perhaps as it was `until` then: its notifications are settled. Gives the time of the look
 * before, for `previousReadTime`.
 */
export function readEntry(db: Database, entry: EntryPlace, userID: number, until?: number): number | false {
  const before = readerRow(db, entry, userID)?.readTime
  const now = unixNow()
  db.whenPossible(() =>
    db.transaction(() => {
      db.run(
        `INSERT INTO entryReaders (kind, entryID, dayID, userID, firstReadTime, readTime) VALUES (?1, ?2, ?3, ?4, ?5, ?6)
       ON CONFLICT DO UPDATE SET readTime = max(readTime, ?6), firstReadTime = iif(firstReadTime, firstReadTime, ?5)`,
        ...placeOf(entry),
        userID,
        now,
        until ?? now,
      )
      settle(db, entry, userID, { until })
    }),
  )
  return before || false
}

export const markUnread = (db: Database, entry: EntryPlace, userID: number) =>
  db.run(
    'UPDATE entryReaders SET readTime = 0 WHERE kind = ? AND entryID = ? AND dayID = ? AND userID = ?',
    ...placeOf(entry),
    userID,
  )

const commentersOf = (db: Database, entry: EntryPlace) =>
  db.all<{ userID: number }>(
    `SELECT DISTINCT createrID AS userID FROM comments JOIN commentThreads ON commentThreads.ID = threadID
     WHERE kind = ? AND entryID = ? AND dayID = ?`,
    ...placeOf(entry),
  )

/** Who hears of what happens with this entry. Some may have been taken off it since they wrote. */
export const followersOf = (db: Database, entry: Entry): number[] => {
  const observers = db.all<{ userID: number }>(
    'SELECT userID FROM entryReaders WHERE kind = ? AND entryID = ? AND dayID = ? AND isObserver = 1',
    ...placeOf(entry),
  )
  const leftOut = new Set(entry.leavesOut?.())
  const others = new Set(
    [...commentersOf(db, entry), ...observers.filter(one => !leftOut.has(one.userID))].map(({ userID }) => userID),
  )
  return [...entry.takesPart(), ...[...others].filter(userID => entry.mayRead(userID))]
}

/** What somebody is to an entry. */
export interface Participant {
  userID: number
  words: ('creater' | 'recipient' | 'commenter' | 'liker' | 'observer' | 'ignorer')[]
  /** 0 when she has not read it. */
  firstReadTime: number
}

type CreatedPlace = EntryPlace & Pick<Entry, 'createrID'>

/** Everybody whom the entry concerns, with her part in it. */
export function entryRoles(db: Database, entry: CreatedPlace, recipients: number[]): Participant[] {
  const readers = db.all<ReaderRow>(
    'SELECT * FROM entryReaders WHERE kind = ? AND entryID = ? AND dayID = ?',
    ...placeOf(entry),
  )
  return participants(db, entry, recipients, readers)
}

/** For lists: only who wrote, liked, follows or muted it, and the reader herself. */
export function markedRoles(db: Database, entry: CreatedPlace, readerID: number): Participant[] {
  const readers = db.all<ReaderRow>(
    `SELECT * FROM entryReaders
     WHERE kind = ? AND entryID = ? AND dayID = ? AND (isLiker OR isObserver OR isIgnorer OR userID = ?)`,
    ...placeOf(entry),
    readerID,
  )
  return participants(db, entry, [], readers)
}

function participants(db: Database, entry: CreatedPlace, recipients: number[], readers: ReaderRow[]): Participant[] {
  const rows = new Map<number, Participant>()
  const rowOf = (userID: number) => {
    let row = rows.get(userID)
    if (!row) rows.set(userID, (row = { userID, words: [], firstReadTime: 0 }))
    return row
  }
  rowOf(entry.createrID).words.push('creater')
  for (const userID of recipients) rowOf(userID).words.push('recipient')
  for (const { userID } of commentersOf(db, entry)) rowOf(userID).words.push('commenter')
  for (const { userID, firstReadTime, isLiker, isObserver, isIgnorer } of readers) {
    const words: Participant['words'] = []
    if (isLiker) words.push('liker')
    if (isObserver) words.push('observer')
    if (isIgnorer) words.push('ignorer')
    // Administrators who only looked at it have no part in it.
    if (!rows.has(userID) && !words.length) continue
    rowOf(userID).words.push(...words)
    rowOf(userID).firstReadTime = firstReadTime
  }
  return [...rows.values()]
}

/** To be called with the deletion of an entry, or of some of its days: takes comments, files, notifications and all else along. */
export function forgetEntry(db: Database, { kind, ID }: Omit<EntryPlace, 'dayID'>, dayIDs?: number[]) {
  db.transaction(() => {
    const readers = db.all<{ userID: number }>(
      'SELECT DISTINCT userID FROM notifications WHERE kind = ? AND entryID = ? AND isOpen = 1',
      kind,
      ID,
    )
    for (const table of tablesOfEntries) {
      db.run(
        `DELETE FROM ${table} WHERE kind = ?1 AND entryID = ?2
           AND (?3 IS NULL OR dayID IN (SELECT value FROM json_each(?3)))`,
        kind,
        ID,
        dayIDs ? JSON.stringify(dayIDs) : null,
      )
    }
    notificationsChanged(db, JSON.stringify(readers.map(({ userID }) => userID)))
  })
}

/** The days of an entry of which there is anything to forget. */
export const hasTraces = (db: Database, { kind, ID }: Omit<EntryPlace, 'dayID'>): Set<number> =>
  new Set(
    db
      .all<{ dayID: number }>(
        tablesOfEntries.map(table => `SELECT dayID FROM ${table} WHERE kind = ?1 AND entryID = ?2`).join(' UNION '),
        kind,
        ID,
      )
      .map(({ dayID }) => dayID),
  )

const tablesOfEntries = [
  'commentThreads',
  'attachmentPools',
  'reactions',
  'entryReaders',
  'notifications',
  'activities',
  'memorized',
  'entryMeta',
  'templates',
  'announcements',
  'entryEdits',
  'questResponses',
]
