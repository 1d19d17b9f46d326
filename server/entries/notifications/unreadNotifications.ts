/** Reads a user's unread notifications, and turns them into the records that the app, emails and push messages show. */
import type { ItemInfo, NotificationRecord } from '../../../api/entries/notifications.ts'
import type { UserEntry } from '../../../api/org/directory.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { escapeHtml } from '../../core/requests/pages.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { unixNow } from '../../core/time/time.ts'
import { itemOf, type Entry, type EntryRef } from '../entry.ts'
import { entryReader } from '../requireEntry.ts'
import { peopleByID } from '../people.ts'
import { urgentTypes, problemTypes, notificationBody } from './actionTypes.ts'
import { timeText } from './entryTime.ts'
import { summarize, type ReadableNotification } from './summarize.ts'

/** A row of the table `notifications`. */
export interface NotificationRow extends ReadableNotification {
  ID: number
  kind: string
  entryID: number
  dayID: number
  commentID: number | null
  timestamp: number
}

/** Maximum number of entries in the notification list. The page with all notifications shows the rest. */
const maxEntries = 100
/** Maximum number of notifications that are shown per entry. */
const maxRowsPerEntry = 20

/** Combines all notifications on an entry into one record. The newest record comes first. */
export function notificationRecords(
  db: Database,
  session: Session,
  readable: { row: NotificationRow; entry: Entry }[],
  quorlIDs: number[],
): NotificationRecord[] {
  const people = peopleByID(db, new Set(readable.map(({ row }) => row.createrID)), quorlIDs)
  const reader: Reader = { session, people, texts: textsFor(db, session.userID), now: unixNow() }
  const rowsByEntry = Map.groupBy(readable, ({ entry }) => entry)
  return [...rowsByEntry].map(([entry, group]) => {
    const rows = group.map(({ row }) => withReadableText(row, entry, session.userID))
    return notificationRecord(db, entry, rows, reader)
  })
}

/** The user who reads the notifications, with what they may see of other users. */
interface Reader {
  session: Session
  people: Map<number, UserEntry>
  texts: Texts
  now: number
}

/** Returns a notification without its text if the user may not read that. */
function withReadableText(row: NotificationRow, entry: Entry, readerID: number): NotificationRow {
  if (!row.text) return row
  const mayRead = entry.mayReadText?.(readerID, row.action, row.createrID) ?? true
  return mayRead ? row : { ...row, text: '' }
}

/** Combines all notifications on an entry into one record. */
function notificationRecord(
  db: Database,
  entry: Entry,
  rows: NotificationRow[],
  { session, people, texts, now }: Reader,
): NotificationRecord {
  const guest = entry.guest?.()
  const personOf = (userID: number) => (userID === guest?.userID ? guest : people.get(userID))
  const { first, headline, details } = summarize(rows, {
    when: entry.when,
    where: entry.where,
    goesOn: entry.goesOn,
    now,
    time: timeText(db, texts, entry, session),
    texts,
    nameOf: userID => personOf(userID)?.name ?? '',
  })
  const guestInfo = guest && { guestName: guest.name, guestPic: guest.image }
  return {
    ...itemOf(entry),
    itemTitle: entry.title,
    quorlID: entry.quorlID,
    notificationIDs: rows.map(row => row.ID),
    timestamp: rows[0]!.timestamp,
    userID: first.createrID,
    userPic: personOf(first.createrID)?.image ?? undefined,
    headline,
    texts: [],
    actionTypes: [...new Set(rows.map(row => row.action))],
    actions: details.map(({ notice, text }) => ({
      userID: notice.createrID,
      text: escapeHtml(text),
      rep: notice.createrID === guest?.userID ? guestInfo : undefined,
    })),
    info: linkInfo(db, entry, first),
  }
}

const isInChat = (db: Database, commentID: number | null) =>
  !!db.get(
    "SELECT 1 FROM comments JOIN commentThreads ON commentThreads.ID = threadID WHERE comments.ID = ? AND type = 'BOT'",
    commentID,
  )

/** Returns what the app needs to scroll to the comment of a notification, or to the end of a chat with a guest. */
export function linkInfo(
  db: Database,
  entry: Entry,
  { action, commentID }: Pick<NotificationRow, 'action' | 'commentID'>,
): ItemInfo {
  if (entry.guest?.() && isInChat(db, commentID)) return { guestComm: 1 }
  const info: ItemInfo = { ...entry.info }
  if (commentID) info.scrollTo = `#comment_${commentID}`
  if (action === 'reminder') info.deactivateOnClick = true
  return info
}

export const notificationColumns =
  'ID, kind, entryID, dayID, action, createrID, text, commentID, timestamp, isAsked, isOpen'

const entryRefOf = ({ kind, entryID, dayID }: NotificationRow): EntryRef => ({ kind, ID: entryID, dayID })

/**
 * Returns the user's unread notifications on entries that they can read. If there are too many, action requests come
 * first.
 */
export function unreadNotifications(db: Database, session: Session) {
  const { findReadable, quorlIDs } = entryReader(db, session)
  const entries = db.all<Pick<NotificationRow, 'kind' | 'entryID' | 'dayID'>>(
    `SELECT kind, entryID, dayID FROM notifications INDEXED BY openNotifications WHERE userID = ? AND isOpen = 1
     GROUP BY kind, entryID, dayID ORDER BY max(isAsked) DESC, max(ID) DESC LIMIT ?`,
    session.userID,
    10 * maxEntries,
  )
  const found: { row: NotificationRow; entry: Entry }[] = []
  let entryCount = 0
  for (const { kind, entryID, dayID } of entries) {
    if (entryCount === maxEntries) break
    const entry = findReadable({ kind, ID: entryID, dayID })
    if (!entry) continue
    entryCount++
    const rows = db.all<NotificationRow>(
      `SELECT ${notificationColumns} FROM notifications INDEXED BY openNotifications
       WHERE userID = ? AND isOpen = 1 AND kind = ? AND entryID = ? AND dayID = ?
       ORDER BY isAsked DESC, action IN (SELECT value FROM json_each(?)) DESC, ID DESC LIMIT ?`,
      session.userID,
      kind,
      entryID,
      dayID,
      JSON.stringify(problemTypes),
      maxRowsPerEntry,
    )
    found.push(...rows.map(row => ({ row, entry })))
  }
  found.sort((a, b) => b.row.ID - a.row.ID)
  return { found, quorlIDs }
}

export interface NotificationRange {
  /** ID of the last notification before the requested ones, exclusive. */
  from: number
  /** ID of the last notification, inclusive. */
  until: number
  /** Only notifications after this time, in Unix seconds. */
  since: number
  /** Whether to include notifications that were sent to one of the user's devices as push messages. */
  withPushed: boolean
}

/**
 * Returns the entries with unread notifications, each with the ID of its most important one: first those that are
 * urgent (action requests and `urgentTypes`), then problems, then the newest.
 */
export const unreadEntries = (db: Database, userID: number, { from, until, since, withPushed }: NotificationRange) =>
  db
    .all<Pick<NotificationRow, 'ID' | 'kind' | 'entryID' | 'dayID'> & { isUrgent: 0 | 1 }>(
      `SELECT max(weight * 1000000000000 + ID) % 1000000000000 AS ID, kind, entryID, dayID, max(weight) > 1 AS isUrgent
       FROM (
         SELECT ID, kind, entryID, dayID,
           iif(isAsked OR action IN (SELECT value FROM json_each(?)), 2, action IN (SELECT value FROM json_each(?))) AS weight
         FROM notifications INDEXED BY openNotifications
         WHERE userID = ? AND isOpen = 1 AND ID > ? AND ID <= ? AND timestamp > ?
           AND (? OR isPushed = 0))
       GROUP BY kind, entryID, dayID ORDER BY isUrgent DESC, ID DESC`,
      JSON.stringify(urgentTypes),
      JSON.stringify(problemTypes),
      userID,
      from,
      until,
      since,
      withPushed ? 1 : 0,
    )
    .map(({ ID, kind, entryID, dayID, isUrgent }) => ({
      ID,
      isUrgent: !!isUrgent,
      place: `${kind} ${entryID} ${dayID}`,
    }))

/** Returns the number of entries on which the user has unread notifications. */
export const countUnread = (db: Database, session: Session): number =>
  new Set(unreadNotifications(db, session).found.map(({ entry }) => entry)).size

/**
 * Returns one of the user's notifications. `record` is missing if the user can't read the entry, or only in another
 * session.
 */
export function findNotification(db: Database, session: Session, ID: number) {
  const row = db.get<NotificationRow>(
    `SELECT ${notificationColumns} FROM notifications WHERE ID = ? AND userID = ?`,
    ID,
    session.userID,
  )
  if (!row) return undefined
  const { findReadable, quorlIDs } = entryReader(db, session)
  const entryRef = entryRefOf(row)
  const entry = findReadable(entryRef)
  if (!entry) return { entryRef, text: '', record: undefined }
  const [record] = notificationRecords(db, session, [{ row, entry }], quorlIDs)
  // The record has no actions if the user may not read the text.
  const text = record?.actions.length ? notificationBody(row, textsFor(db, session.userID)) : ''
  return { entryRef, text, record }
}
