import { inPieces } from '../../core/aside/aside.ts'
import type { Database } from '../../core/data/database.ts'
import { unixNow } from '../../core/time/time.ts'
import { ofSeries, truthOf, untilSeen, withOpening, type Action } from './actions.ts'
import type { Entry, EntryPlace } from '../entry.ts'

/** Something that somebody did with an entry. */
export interface Happening {
  entry: Pick<Entry, 'kind' | 'ID' | 'dayID' | 'quorlID'>
  action: Action
  /** Who did it. */
  userID: number
  /** The beginning of what was written, as plain text. */
  text?: string
  commentID?: number
  /** When, if not now. */
  time?: number
  /** Long ago: its doer is told of it, too. */
  isOld?: boolean
  /** Without a connection, so that its doer may not have seen what she was told meanwhile. */
  hasWaited?: boolean
}

/** She knows what is new there, perhaps but for its comments, or up to then. To be called in a transaction. */
export function settle(
  db: Database,
  { kind, ID, dayID }: EntryPlace,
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
  if (changes) notificationsChanged(db, JSON.stringify([userID]))
}

/**
 * Puts it into the stream of the entry's quorl, and ends what its doer was told of the entry before. To be called in the
 * transaction that makes it true.
 */
export function activity(db: Database, happening: Happening) {
  const { entry, action, userID, text = '', commentID, time = unixNow(), hasWaited } = happening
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
  if (action === 'edit') retell(db, entry, null, text)
  if (!hasWaited) settle(db, entry, userID)
}

/**
 * Tells people of what they follow, but neither the one who did it nor those who muted the entry.
 * To be called in the transaction that makes it true.
 */
export function notify(db: Database, happening: Happening, people: number[]) {
  const { kind, ID, dayID } = happening.entry
  const ignorers = db.all<{ userID: number }>(
    'SELECT userID FROM entryReaders WHERE kind = ? AND entryID = ? AND dayID = ? AND isIgnorer = 1',
    kind,
    ID,
    dayID,
  )
  const told = new Set(people)
  for (const { userID } of ignorers) told.delete(userID)
  write(db, happening, told, false)
}

/**
 * Tells people of what is asked of them, or no longer: that reaches also who muted the entry, and stands first in her bell
 * until she has looked, or until it is over. To be called in the transaction that makes it true.
 */
export const ask = (db: Database, happening: Happening, people: number[]) => write(db, happening, new Set(people), true)

function write(db: Database, happening: Happening, told: Set<number>, isAsked: boolean) {
  const { entry, action, userID, text = '', commentID, time = unixNow(), isOld } = happening
  // What comes with time is news to the one in whose name it is said, too.
  if (!isOld && truthOf(action).cause === 'deed') told.delete(userID)
  const list = JSON.stringify([...told])
  db.run(
    `INSERT INTO notifications (userID, kind, entryID, dayID, action, createrID, text, commentID, timestamp, isAsked)
     SELECT users.ID, ?, ?, ?, ?, ?, ?, ?, ?, ? FROM json_each(?) JOIN users ON users.ID = value`,
    entry.kind,
    entry.ID,
    entry.dayID,
    action,
    userID,
    text,
    commentID ?? null,
    time,
    isAsked ? 1 : 0,
    list,
  )
  notificationsChanged(db, list)
}

/** Somebody else answers for it since its change. Gives whoever hears of that here, and of nothing else. */
export function tellOfHeir(
  db: Database,
  news: Omit<Happening, 'action'>,
  createrID: number,
  formerID = createrID,
): number[] {
  if (formerID === createrID) return []
  askNoLonger(db, news.entry, { people: [formerID], actions: ['handOver'] })
  ask(db, { ...news, action: 'handOver' }, [createrID])
  return [createrID]
}

interface Ended {
  /** Else for everybody. */
  people?: number[]
  /** Else whatever was asked. */
  actions?: Action[]
  /** Else whoever has done it. */
  doers?: number[]
  /** Else whatever it was about. */
  commentID?: number
}

/** People needn't do any more what was asked of them: it was done by whomever, called off, or is over. */
export const askNoLonger = (db: Database, place: EntryPlace, ended: Ended = {}) => close(db, place, ended, true)

/** People have nothing to do with it any more: whatever they were told of it goes. Gives those who hadn't seen it yet. */
export const tellNoLonger = (db: Database, place: EntryPlace, ended: Ended = {}) => close(db, place, ended, false)

/** Of a series, how it begins, and whom it is for. */
export interface NextDay {
  dayID: number
  text: string
  people: number[]
}

/**
 * A day of a series is over, or goes its own way: what people were told there of all, and haven't seen yet, stands on the next
 * one that is theirs, unless they have looked there since.
 */
export function tellOnNextDay(db: Database, { kind, ID, dayID }: EntryPlace, next: NextDay) {
  const told = db.all<{ userID: number }>(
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
    JSON.stringify(ofSeries),
    JSON.stringify(next.people),
    kind,
    ID,
    next.dayID,
  )
  if (told.length) notificationsChanged(db, JSON.stringify(told.map(({ userID }) => userID)))
}

function close(
  db: Database,
  { kind, ID, dayID }: EntryPlace,
  { people, actions, doers, commentID }: Ended,
  isAsked: boolean,
): number[] {
  const told = db.all<{ userID: number }>(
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
    isAsked ? 1 : 0,
    people ? JSON.stringify(people) : null,
    actions ? JSON.stringify(actions) : null,
    JSON.stringify(untilSeen),
    doers ? JSON.stringify(doers) : null,
    commentID ?? null,
  )
  const closed = told.map(({ userID }) => userID)
  if (closed.length) notificationsChanged(db, JSON.stringify(closed))
  return closed
}

/** Asks those of these people who may read it to do so. In between others have their answers. */
export async function remind(
  db: Database,
  happening: Pick<Happening, 'entry' | 'userID'>,
  people: number[],
  mayRead: (userID: number) => boolean,
) {
  const time = unixNow()
  for await (const some of inPieces(people, 200)) {
    db.transaction(() => ask(db, { ...happening, action: 'remind', time }, some.filter(mayRead)))
  }
}

const isAbout = `WHERE kind = ? AND entryID = ? AND dayID = ? AND commentID IS ?
  AND (commentID IS NOT NULL OR action IN (${withOpening.map(action => `'${action}'`).join()}))`

/** What has been told of a comment, or else of the entry, follows its new text, or goes when there is none any more. */
export function retell(db: Database, { kind, ID, dayID }: EntryPlace, commentID: number | null, text?: string) {
  const place = [kind, ID, dayID, commentID]
  const change = (table: string) =>
    text === undefined
      ? db.all<{ userID: number }>(`DELETE FROM ${table} ${isAbout} RETURNING userID`, ...place)
      : db.all<{ userID: number }>(
          `UPDATE ${table} SET text = ? ${isAbout} AND text != ? RETURNING userID`,
          text,
          ...place,
          text,
        )
  change('activities')
  const told = change('notifications')
  notificationsChanged(db, JSON.stringify(told.map(({ userID }) => userID)))
}

/** Lets the devices of these people, a JSON list, load their notifications again. */
export const notificationsChanged = (db: Database, people: string) =>
  db.run(
    `INSERT INTO notificationChanges (userID, lastChange)
     SELECT users.ID, 1 FROM json_each(?) JOIN users ON users.ID = value WHERE true
     ON CONFLICT DO UPDATE SET lastChange = lastChange + 1`,
    people,
  )
