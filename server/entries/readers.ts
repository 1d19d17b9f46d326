import type { Database } from '../core/data/database.ts'
import { unixNow } from '../core/time/time.ts'
import type { Entry, EntryRef } from './entry.ts'
import { invalidateNotifications, markNotificationsRead } from './notifications/notify.ts'

const keysOf = ({ kind, ID, dayID }: EntryRef) => [kind, ID, dayID] as const

export interface ReaderRow {
  userID: number
  firstReadTime: number
  /** 0 if unread. */
  readTime: number
  isLiker: 0 | 1
  isObserver: 0 | 1
  isIgnorer: 0 | 1
  hasArchived: 0 | 1
}

export const findReader = (db: Database, entryRef: EntryRef, userID: number) =>
  db.get<ReaderRow>(
    'SELECT * FROM entryReaders WHERE kind = ? AND entryID = ? AND dayID = ? AND userID = ?',
    ...keysOf(entryRef),
    userID,
  )

/** Stores whether a user likes, follows, muted or archived an entry. */
export const setReaderFlag = (
  db: Database,
  entryRef: EntryRef,
  userID: number,
  field: 'isLiker' | 'isObserver' | 'isIgnorer' | 'hasArchived',
  value: boolean,
) =>
  db.run(
    `INSERT INTO entryReaders (kind, entryID, dayID, userID, ${field}) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET ${field} = excluded.${field}`,
    ...keysOf(entryRef),
    userID,
    value ? 1 : 0,
  )

/**
 * Removes followers who may no longer read an entry, since it has become private, and marks their notifications as
 * read. Users in `chosen` stay. Call this in the transaction that makes it private.
 */
export function removeFollowersWithoutAccess(
  db: Database,
  entryRef: EntryRef,
  mayRead: (userID: number) => boolean,
  chosen: number[] = [],
) {
  const followers = db.all<{ userID: number }>(
    'SELECT userID FROM entryReaders WHERE kind = ? AND entryID = ? AND dayID = ? AND isObserver = 1',
    ...keysOf(entryRef),
  )
  const checkedFollowers = followers.filter(follower => !chosen.includes(follower.userID))
  for (const { userID } of checkedFollowers) {
    // Some followers may read an entry only because they follow it. So check their access without that.
    setReaderFlag(db, entryRef, userID, 'isObserver', false)
    if (mayRead(userID)) setReaderFlag(db, entryRef, userID, 'isObserver', true)
    else markNotificationsRead(db, entryRef, userID)
  }
}

/** Mutes or unmutes occurrences for a user. `occurrences` contains the selected occurrence and all later ones. */
export const setMuted = (db: Database, occurrences: EntryRef[], userID: number, value: boolean) =>
  db.transaction(() => {
    for (const occurrence of occurrences) setReaderFlag(db, occurrence, userID, 'isIgnorer', value)
  })

/** Mutes a new occurrence for the users who have muted the previous one. */
export const copyMutes = (db: Database, { kind, ID, dayID }: EntryRef) =>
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
 * Records that a user has read an entry, and marks its notifications as read. If they read a cached copy, `until` is
 * the time of that copy. Returns the time of their previous visit, for `previousReadTime`.
 */
export function markEntryRead(db: Database, entryRef: EntryRef, userID: number, until?: number): number | false {
  const previousTime = findReader(db, entryRef, userID)?.readTime
  const now = unixNow()
  db.tryToWrite(() =>
    db.transaction(() => {
      db.run(
        `INSERT INTO entryReaders (kind, entryID, dayID, userID, firstReadTime, readTime) VALUES (?1, ?2, ?3, ?4, ?5, ?6)
       ON CONFLICT DO UPDATE SET readTime = max(readTime, ?6), firstReadTime = iif(firstReadTime, firstReadTime, ?5)`,
        ...keysOf(entryRef),
        userID,
        now,
        until ?? now,
      )
      markNotificationsRead(db, entryRef, userID, { until })
    }),
  )
  return previousTime || false
}

export const markUnread = (db: Database, entryRef: EntryRef, userID: number) =>
  db.run(
    'UPDATE entryReaders SET readTime = 0 WHERE kind = ? AND entryID = ? AND dayID = ? AND userID = ?',
    ...keysOf(entryRef),
    userID,
  )

const commentersOf = (db: Database, entryRef: EntryRef) =>
  db.all<{ userID: number }>(
    `SELECT DISTINCT createrID AS userID FROM comments JOIN commentThreads ON commentThreads.ID = threadID
     WHERE kind = ? AND entryID = ? AND dayID = ?`,
    ...keysOf(entryRef),
  )

/** Returns the users who are notified of activities on this entry: participants, commenters and followers. */
export function notifiedUsers(db: Database, entry: Entry): number[] {
  const followers = db.all<{ userID: number }>(
    'SELECT userID FROM entryReaders WHERE kind = ? AND entryID = ? AND dayID = ? AND isObserver = 1',
    ...keysOf(entry),
  )
  const excludedFollowers = new Set(entry.excludedFollowers?.())
  const userIDs = new Set(commentersOf(db, entry).map(({ userID }) => userID))
  for (const { userID } of followers) {
    if (!excludedFollowers.has(userID)) userIDs.add(userID)
  }
  // Commenters may have lost access since they wrote.
  const readers = [...userIDs].filter(userID => entry.mayRead(userID))
  return [...entry.getParticipants(), ...readers]
}

/** A user's roles in an entry. */
export interface Participant {
  userID: number
  roles: ('creater' | 'recipient' | 'commenter' | 'liker' | 'observer' | 'ignorer')[]
  /** 0 if unread. */
  firstReadTime: number
}

type AuthoredEntry = EntryRef & Pick<Entry, 'createrID'>

/** Returns all users who are involved in an entry, with their roles. */
export function entryRoles(db: Database, entry: AuthoredEntry, recipients: number[]): Participant[] {
  const readers = db.all<ReaderRow>(
    'SELECT * FROM entryReaders WHERE kind = ? AND entryID = ? AND dayID = ?',
    ...keysOf(entry),
  )
  return participants(db, entry, recipients, readers)
}

/**
 * Returns the roles of an entry's users, for lists: only of the requesting user, and of those who wrote, liked, follow
 * or muted the entry.
 */
export function listRoles(db: Database, entry: AuthoredEntry, readerID: number): Participant[] {
  const readers = db.all<ReaderRow>(
    `SELECT * FROM entryReaders
     WHERE kind = ? AND entryID = ? AND dayID = ? AND (isLiker OR isObserver OR isIgnorer OR userID = ?)`,
    ...keysOf(entry),
    readerID,
  )
  return participants(db, entry, [], readers)
}

/** Returns the creator, the recipients, the commenters and these readers with all of their roles. */
function participants(db: Database, entry: AuthoredEntry, recipients: number[], readers: ReaderRow[]): Participant[] {
  const byUser = new Map<number, Participant>()
  const findOrAdd = (userID: number): Participant => {
    const participant = byUser.get(userID) ?? { userID, roles: [], firstReadTime: 0 }
    byUser.set(userID, participant)
    return participant
  }
  findOrAdd(entry.createrID).roles.push('creater')
  for (const userID of recipients) findOrAdd(userID).roles.push('recipient')
  for (const { userID } of commentersOf(db, entry)) findOrAdd(userID).roles.push('commenter')
  for (const { userID, firstReadTime, isLiker, isObserver, isIgnorer } of readers) {
    const roles: Participant['roles'] = []
    if (isLiker) roles.push('liker')
    if (isObserver) roles.push('observer')
    if (isIgnorer) roles.push('ignorer')
    // Administrators who have only read it have no role.
    const hasRole = byUser.has(userID) || roles.length > 0
    if (!hasRole) continue
    const participant = findOrAdd(userID)
    participant.roles.push(...roles)
    participant.firstReadTime = firstReadTime
  }
  return [...byUser.values()]
}

/**
 * Deletes comments, files, notifications and all other data of an entry. Call this when deleting the entry, or some of
 * its occurrences (`dayIDs`).
 */
export function deleteEntryData(db: Database, { kind, ID }: Omit<EntryRef, 'dayID'>, dayIDs?: number[]) {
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
    invalidateNotifications(db, JSON.stringify(readers.map(({ userID }) => userID)))
  })
}

/** Returns the occurrences for which there is any data to delete. */
export const occurrencesWithData = (db: Database, { kind, ID }: Omit<EntryRef, 'dayID'>): Set<number> =>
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
