import type { Database } from '../../core/data/database.ts'
import { secondsPerDay } from '../../core/time/time.ts'
import type { ActionType } from './actionTypes.ts'
import type { Entry, EntryRef } from '../entry.ts'
import type { EntryKind } from '../entryKind.ts'
import { findEntry } from '../entryKinds.ts'
import { requestAction } from './notify.ts'

interface TombstoneRow {
  ID: number
  quorlID: number
  itemType: string
  title: string
  time: number | null
  isAllDay: 0 | 1
}

const kind = 'gone'

/** Tombstone of an entry, for users who were notified that it was cancelled or taken from them. It can't be opened. */
export const tombstoneKind: EntryKind = {
  name: kind,
  find(db, ID) {
    const row = db.get<TombstoneRow>('SELECT * FROM goneEntries WHERE ID = ?', ID)
    if (!row) return undefined
    const { quorlID, itemType, title, time, isAllDay } = row
    return {
      kind,
      ID,
      dayID: 0,
      quorlID,
      title,
      createrID: 0,
      createTime: 0,
      itemType: 'quorl',
      notificationType: itemType,
      info: { deactivateOnClick: true },
      when: time ? { time, isAllDay: !!isAllDay } : undefined,
      mayRead: userID =>
        !!db.get('SELECT 1 FROM notifications WHERE kind = ? AND entryID = ? AND userID = ?', kind, ID, userID),
      rights: () => ({ comment: false, edit: false, close: false }),
      getParticipants: () => [],
    }
  },
  // Notifications about a cancelled entry are kept until a day after its time, so that nobody goes there in vain.
  ended: (db, since, until) =>
    db
      .all<Pick<EntryRef, 'ID'>>(
        'SELECT ID FROM goneEntries WHERE time > ? AND time <= ?',
        since - secondsPerDay,
        until - secondsPerDay,
      )
      .map(({ ID }) => ({ ID, dayID: 0, actions: ['callOff', 'callOffAll', 'takeOff', 'takeOffAll'] })),
}

/**
 * Returns which of these users know of the entry: they were notified, opened it, or did something with it. Any
 * occurrence of a series counts.
 */
const informedUsers = (db: Database, { kind, ID }: EntryRef, people: number[]): number[] =>
  db
    .all<{ userID: number }>(
      `SELECT value AS userID FROM json_each(?3) WHERE value IN (
         SELECT userID FROM notifications WHERE kind = ?1 AND entryID = ?2
         UNION SELECT userID FROM entryReaders WHERE kind = ?1 AND entryID = ?2 AND firstReadTime
         UNION SELECT userID FROM activities WHERE kind = ?1 AND entryID = ?2)`,
      kind,
      ID,
      JSON.stringify(people),
    )
    .map(({ userID }) => userID)

/**
 * Notifies users that an entry was cancelled or taken from them, but only those who know of it. Call this before
 * deleting the entry. `known` contains the previous title and time, in case they have changed.
 */
export function notifyRemoved(
  db: Database,
  entryRef: EntryRef,
  action: ActionType,
  userID: number,
  people: number[],
  known?: Pick<Entry, 'title' | 'when'>,
) {
  const recipients = people.filter(ID => ID !== userID)
  if (!recipients.length) return
  notifyAllRemoved(db, entryRef, action, userID, informedUsers(db, entryRef, recipients), known)
}

/** Like `notifyRemoved()`, for users who all know of the entry, since it is in their calendars. */
export function notifyAllRemoved(
  db: Database,
  entryRef: EntryRef,
  action: ActionType,
  userID: number,
  people: number[],
  known?: Pick<Entry, 'title' | 'when'>,
) {
  const recipients = people.filter(ID => ID !== userID)
  if (!recipients.length) return
  const entry = findEntry(db, entryRef)
  if (!entry) return
  const { quorlID, itemType, notificationType = itemType } = entry
  const { title, when } = known ?? entry
  const ID = db.insert('goneEntries', {
    quorlID,
    itemType: notificationType,
    title,
    time: when?.time ?? null,
    isAllDay: when?.isAllDay ? 1 : 0,
  })
  // The notification refers to the tombstone, since the entry itself is about to be deleted.
  requestAction(db, { entry: { kind, ID, dayID: 0, quorlID }, action, userID }, recipients)
}
