import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { seriesTypes, definitionOf, persistentTypes, typesWithOpening, type ActionType } from './actionTypes.ts'
import type { Entry, EntryRef } from '../entry.ts'

/** What a user did with an entry. */
export interface EntryActivity {
  entry: Pick<Entry, 'kind' | 'ID' | 'dayID' | 'quorlID'>
  action: ActionType
  /** The user who caused the notification. */
  userID: number
  /** The beginning of the user's text, as plain text. */
  text?: string
  commentID?: number
  /** Unix seconds; now by default. */
  time?: number
  /** Whether the user who caused the activity is notified, too. */
  notifiesActor?: boolean
  /** The change was queued offline: the user may not have seen the latest notifications, so they stay unread. */
  hasWaited?: boolean
}

/**
 * Marks a user's notifications on an entry as read, optionally without those on comments, or only up to `until`. Call
 * this inside a transaction.
 */
export function markNotificationsRead(
  db: Database,
  { kind, ID, dayID }: EntryRef,
  userID: number,
  { withComments = true, until = Number.MAX_SAFE_INTEGER } = {},
) {
  const { changes } = db.run(
    `UPDATE notifications SET isOpen = 0
     WHERE userID = ? AND isOpen = 1 AND kind = ? AND entryID = ? AND dayID = ? AND (? OR commentID IS NULL)
       AND timestamp <= ?`,
    userID,
    kind,
    ID,
    dayID,
    withComments ? 1 : 0,
    until,
  )
  if (changes) invalidateNotifications(db, JSON.stringify([userID]))
}

/**
 * Adds an activity to the activity stream of the entry's quorl, and marks the user's notifications on the entry as
 * read. Call this in the transaction that makes the change.
 */
export function recordActivity(db: Database, entryActivity: EntryActivity) {
  const { entry, action, userID, text = '', commentID, time = unixNow(), hasWaited } = entryActivity
  db.insert('activities', {
    quorlID: entry.quorlID,
    kind: entry.kind,
    entryID: entry.ID,
    dayID: entry.dayID,
    action,
    userID,
    text,
    commentID: commentID ?? null,
    timestamp: time,
  })
  if (action === 'edit') updateNotificationTexts(db, entry, null, text)
  if (!hasWaited) markNotificationsRead(db, entry, userID)
}

/**
 * Notifies users who follow an entry, except for the one who made the change and those who muted the entry. Call this
 * in the transaction that makes the change.
 */
export function notify(db: Database, entryActivity: EntryActivity, people: number[]) {
  const { kind, ID, dayID } = entryActivity.entry
  const ignorers = db.all<{ userID: number }>(
    'SELECT userID FROM entryReaders WHERE kind = ? AND entryID = ? AND dayID = ? AND isIgnorer = 1',
    kind,
    ID,
    dayID,
  )
  const recipients = new Set(people)
  for (const { userID } of ignorers) recipients.delete(userID)
  insertNotifications(db, entryActivity, recipients, { isAsked: false })
}

/**
 * Notifies users that they have to act, or no longer have to, even if they have muted the entry. The notification stays
 * on top of their list until it is read or resolved. Returns the IDs of the notifications. Call this in the transaction
 * that makes the change.
 */
export const requestAction = (db: Database, entryActivity: EntryActivity, people: number[]) =>
  insertNotifications(db, entryActivity, new Set(people), { isAsked: true })

/** Inserts notifications, and returns their IDs. `isAsked` marks those whose recipients have to act. */
function insertNotifications(
  db: Database,
  entryActivity: EntryActivity,
  people: Set<number>,
  { isAsked }: { isAsked: boolean },
): number[] {
  const { entry, action, userID, text = '', commentID, time = unixNow(), notifiesActor } = entryActivity
  // Notifications of scheduled jobs also go to the user in whose name they are sent.
  const includesActor = notifiesActor || definitionOf(action).trigger !== 'user'
  const recipients = [...people].filter(ID => includesActor || ID !== userID)
  const recipientList = JSON.stringify(recipients)
  const notifications = db.all<{ ID: number }>(
    `INSERT INTO notifications (userID, kind, entryID, dayID, action, createrID, text, commentID, timestamp, isAsked)
     SELECT users.ID, ?, ?, ?, ?, ?, ?, ?, ?, ? FROM json_each(?) JOIN users ON users.ID = value RETURNING ID`,
    entry.kind,
    entry.ID,
    entry.dayID,
    action,
    userID,
    text,
    commentID ?? null,
    time,
    isAsked ? 1 : 0,
    recipientList,
  )
  invalidateNotifications(db, recipientList)
  return notifications.map(({ ID }) => ID)
}

/**
 * Notifies the new owner of an entry. Returns the users notified here, who need no other notification of this change.
 */
export function notifyNewOwner(
  db: Database,
  change: Omit<EntryActivity, 'action'>,
  createrID: number,
  previousID = createrID,
): number[] {
  if (previousID === createrID) return []
  resolveActionRequests(db, change.entry, { people: [previousID], actions: ['handOver'] })
  requestAction(db, { ...change, action: 'handOver' }, [createrID])
  return [createrID]
}

interface ResolveFilter {
  /** Only notifications to these users. Default: all. */
  people?: number[]
  /** Only notifications of these types. Default: all, except for those that stay until read. */
  actions?: ActionType[]
  /** Only notifications that these users caused. Default: all. */
  doers?: number[]
  /** Only notifications on this comment. Default: all. */
  commentID?: number
}

/** Resolves requests for an action on an entry, because it was done or cancelled, or the entry has ended. */
export const resolveActionRequests = (db: Database, entryRef: EntryRef, filter: ResolveFilter = {}) =>
  resolve(db, entryRef, filter, { onlyRequests: true })

/**
 * Resolves all notifications on an entry, since it no longer concerns these users. Returns the users who hadn't read
 * them yet.
 */
export const resolveNotifications = (db: Database, entryRef: EntryRef, filter: ResolveFilter = {}) =>
  resolve(db, entryRef, filter, { onlyRequests: false })

/** The occurrence that notifications move to, with the beginning of its text, and its recipients. */
export interface NextOccurrence {
  dayID: number
  text: string
  people: number[]
}

/**
 * Moves unread notifications about a whole series to the next occurrence of the same recipient, since theirs has ended
 * or was changed separately. Leaves out users who have opened that occurrence since.
 */
export function moveNotificationsToOccurrence(db: Database, { kind, ID, dayID }: EntryRef, next: NextOccurrence) {
  const moved = db.all<{ userID: number }>(
    `UPDATE notifications SET dayID = ?, text = ? WHERE kind = ? AND entryID = ? AND dayID = ? AND isOpen = 1
       AND action IN (SELECT value FROM json_each(?)) AND userID IN (SELECT value FROM json_each(?))
       AND NOT EXISTS (
         SELECT 1 FROM entryReaders AS reader
         WHERE (reader.kind, reader.entryID, reader.dayID, reader.userID) = (?, ?, ?, notifications.userID)
           AND readTime > timestamp)
     RETURNING userID`,
    next.dayID,
    next.text,
    kind,
    ID,
    dayID,
    JSON.stringify(seriesTypes),
    JSON.stringify(next.people),
    kind,
    ID,
    next.dayID,
  )
  if (moved.length) invalidateNotifications(db, JSON.stringify(moved.map(({ userID }) => userID)))
}

/** Resolves the notifications on an entry that match the filter, and returns the users who hadn't read them yet. */
function resolve(
  db: Database,
  { kind, ID, dayID }: EntryRef,
  { people, actions, doers, commentID }: ResolveFilter,
  { onlyRequests }: { onlyRequests: boolean },
): number[] {
  const resolved = db.all<{ userID: number }>(
    `UPDATE notifications SET isOpen = 0
     WHERE kind = ?1 AND entryID = ?2 AND dayID = ?3 AND isOpen = 1 AND isAsked >= ?4
       AND (?5 IS NULL OR userID IN (SELECT value FROM json_each(?5)))
       AND (?8 IS NULL OR createrID IN (SELECT value FROM json_each(?8)))
       AND (?9 IS NULL OR commentID = ?9)
       AND iif(?6 IS NULL, action NOT IN (SELECT value FROM json_each(?7)), action IN (SELECT value FROM json_each(?6)))
     RETURNING userID`,
    kind,
    ID,
    dayID,
    onlyRequests ? 1 : 0,
    people ? JSON.stringify(people) : null,
    actions ? JSON.stringify(actions) : null,
    JSON.stringify(persistentTypes),
    doers ? JSON.stringify(doers) : null,
    commentID ?? null,
  )
  const userIDs = resolved.map(({ userID }) => userID)
  if (userIDs.length) invalidateNotifications(db, JSON.stringify(userIDs))
  return userIDs
}

/**
 * Reminds those of `people` who may read the entry. Works in batches, so that the server can handle other requests in
 * between.
 */
export async function remindInBatches(
  db: Database,
  entryActivity: Pick<EntryActivity, 'entry' | 'userID'>,
  people: number[],
  mayRead: (userID: number) => boolean,
) {
  const time = unixNow()
  for await (const batch of inBatches(people, 200)) {
    db.transaction(() => requestAction(db, { ...entryActivity, action: 'remind', time }, batch.filter(mayRead)))
  }
}

const whereAboutSql = `WHERE kind = ? AND entryID = ? AND dayID = ? AND commentID IS ?
  AND (commentID IS NOT NULL OR action IN (${typesWithOpening.map(action => `'${action}'`).join()}))`

/**
 * Updates the text in the notifications and activities on a comment, or on the entry itself if `commentID` is null.
 * Deletes them if there is no text any more.
 */
export function updateNotificationTexts(
  db: Database,
  { kind, ID, dayID }: EntryRef,
  commentID: number | null,
  text?: string,
) {
  const keys = [kind, ID, dayID, commentID]
  /** Returns the users of the changed rows. */
  const updateTable = (table: string): { userID: number }[] => {
    if (text === undefined) return db.all(`DELETE FROM ${table} ${whereAboutSql} RETURNING userID`, ...keys)
    const updateSql = `UPDATE ${table} SET text = ? ${whereAboutSql} AND text != ? RETURNING userID`
    return db.all(updateSql, text, ...keys, text)
  }
  updateTable('activities')
  const changedNotifications = updateTable('notifications')
  invalidateNotifications(db, JSON.stringify(changedNotifications.map(({ userID }) => userID)))
}

/** Makes the devices of these users reload their notifications. `people` is a JSON array of user IDs. */
export const invalidateNotifications = (db: Database, people: string) =>
  db.run(
    `INSERT INTO notificationChanges (userID, lastChange)
     SELECT users.ID, 1 FROM json_each(?) JOIN users ON users.ID = value WHERE true
     ON CONFLICT DO UPDATE SET lastChange = lastChange + 1`,
    people,
  )
