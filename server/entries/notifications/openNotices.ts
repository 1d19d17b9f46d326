/** What somebody was told and hasn't looked at, as the database holds it, and the records that bells, mails and phones get. */
import type { NotificationRecord } from '../../../api/entries/notifications.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { escapeHtml } from '../../core/requests/pages.ts'
import { textsFor } from '../../core/texts.ts'
import { unixNow } from '../../core/time/time.ts'
import { itemOf, type Entry, type EntryPlace } from '../entry.ts'
import { entryReader } from '../openEntry.ts'
import { peopleByID } from '../people.ts'
import { ofMoments, ofTrouble, toldWith } from '../telling/actions.ts'
import { timeText } from './moment.ts'
import { say, type Notice } from './saying.ts'

/** What people were told, as the database holds it. */
export interface NotificationRow extends Notice {
  ID: number
  kind: string
  entryID: number
  dayID: number
  commentID: number | null
  timestamp: number
}

/** So many entries a person looks through in the panel; the page of all notifications has the rest. */
const openEntries = 100
/** Of each so many happenings are shown. */
const rowsOfEntry = 20

/** One record for all that happened on one entry, the newest first. */
export function recordsOf(
  db: Database,
  session: Session,
  readable: { row: NotificationRow; entry: Entry }[],
  quorlIDs: number[],
): NotificationRecord[] {
  const people = peopleByID(db, new Set(readable.map(({ row }) => row.createrID)), quorlIDs)
  const texts = textsFor(db, session.userID)
  const now = unixNow()

  return [...Map.groupBy(readable, ({ entry }) => entry)].map(([entry, group]) => {
    const guest = entry.guest?.()
    const personOf = (userID: number) => (userID === guest?.userID ? guest : people.get(userID))
    const mayRead = ({ action, createrID }: NotificationRow) =>
      entry.mayReadWords?.(session.userID, action, createrID) ?? true
    const rows = group.map(({ row }) => (row.text && !mayRead(row) ? { ...row, text: '' } : row))
    const { newest, headline, words } = say(rows, {
      when: entry.when,
      where: entry.where,
      goesOn: entry.goesOn,
      now,
      time: timeText(db, texts, entry, session),
      texts,
      nameOf: userID => personOf(userID)?.name ?? '',
    })
    return {
      ...itemOf(entry),
      itemTitle: entry.title,
      quorlID: entry.quorlID,
      notificationIDs: rows.map(row => row.ID),
      timestamp: rows[0]!.timestamp,
      userID: newest.createrID,
      userPic: personOf(newest.createrID)?.image ?? undefined,
      headline,
      texts: [],
      actionTypes: [...new Set(rows.map(row => row.action))],
      actions: words.map(({ notice: { createrID }, text }) => ({
        userID: createrID,
        text: escapeHtml(text),
        ...(createrID === guest?.userID && { rep: { guestName: guest.name, guestPic: guest.image } }),
      })),
      info: infoOf(db, entry, newest),
    }
  })
}

const isInChat = (db: Database, commentID: number | null) =>
  !!db.get(
    "SELECT 1 FROM comments JOIN commentThreads ON commentThreads.ID = threadID WHERE comments.ID = ? AND type = 'BOT'",
    commentID,
  )

/** Leads to the comment that was written. The chat with a guest opens at its end. */
export function infoOf(
  db: Database,
  entry: Entry,
  { action, commentID }: Pick<NotificationRow, 'action' | 'commentID'>,
) {
  if (entry.guest?.() && isInChat(db, commentID)) return { guestComm: 1 }
  return {
    ...entry.info,
    ...(commentID && { scrollTo: `#comment_${commentID}` }),
    ...(action === 'reminder' && { deactivateOnClick: true }),
  }
}

export const columns = 'ID, kind, entryID, dayID, action, createrID, text, commentID, timestamp, isAsked, isOpen'

const placeOf = ({ kind, entryID, dayID }: NotificationRow): EntryPlace => ({ kind, ID: entryID, dayID })

/** What a person still has to look at, as far as she may read it. Of very much, what is asked of her comes first. */
export function openNotifications(db: Database, session: Session) {
  const { find, quorlIDs } = entryReader(db, session)
  const places = db.all<Pick<NotificationRow, 'kind' | 'entryID' | 'dayID'>>(
    `SELECT kind, entryID, dayID FROM notifications INDEXED BY openNotifications WHERE userID = ? AND isOpen = 1
     GROUP BY kind, entryID, dayID ORDER BY max(isAsked) DESC, max(ID) DESC LIMIT ?`,
    session.userID,
    10 * openEntries,
  )
  const found: { row: NotificationRow; entry: Entry }[] = []
  let count = 0
  for (const { kind, entryID, dayID } of places) {
    const entry = find({ kind, ID: entryID, dayID })
    if (!entry) continue
    const rows = db.all<NotificationRow>(
      `SELECT ${columns} FROM notifications INDEXED BY openNotifications
       WHERE userID = ? AND isOpen = 1 AND kind = ? AND entryID = ? AND dayID = ?
       ORDER BY isAsked DESC, action IN (SELECT value FROM json_each(?)) DESC, ID DESC LIMIT ?`,
      session.userID,
      kind,
      entryID,
      dayID,
      JSON.stringify(ofTrouble),
      rowsOfEntry,
    )
    found.push(...rows.sort((a, b) => b.ID - a.ID).map(row => ({ row, entry })))
    if (++count === openEntries) break
  }
  return { found: found.sort((a, b) => b.row.ID - a.row.ID), quorlIDs }
}

export interface Between {
  /** Later notifications than this one ... */
  from: number
  /** ... up to this one, and none that is older. */
  until: number
  since: number
}

/** What somebody hasn't looked at, each entry by its newest notification, or by one there that can't wait or that stays. */
export const openPlaces = (db: Database, userID: number, { from, until, since }: Between) =>
  db
    .all<Pick<NotificationRow, 'ID' | 'kind' | 'entryID' | 'dayID'> & { isPressing: 0 | 1 }>(
      `SELECT max(weight * 1000000000000 + ID) % 1000000000000 AS ID, kind, entryID, dayID, max(weight) > 1 AS isPressing
       FROM (
         SELECT ID, kind, entryID, dayID,
           iif(isAsked OR action IN (SELECT value FROM json_each(?)), 2, action IN (SELECT value FROM json_each(?))) AS weight
         FROM notifications INDEXED BY openNotifications
         WHERE userID = ? AND isOpen = 1 AND ID > ? AND ID <= ? AND timestamp > ?)
       GROUP BY kind, entryID, dayID ORDER BY isPressing DESC, ID DESC`,
      JSON.stringify(ofMoments),
      JSON.stringify(ofTrouble),
      userID,
      from,
      until,
      since,
    )
    .map(({ ID, kind, entryID, dayID, isPressing }) => ({
      ID,
      isPressing: !!isPressing,
      place: `${kind} ${entryID} ${dayID}`,
    }))

/** On so many entries something is new. */
export const countOpen = (db: Database, session: Session): number =>
  new Set(openNotifications(db, session).found.map(({ entry }) => entry)).size

/** One notification of this person. Without a `record` she may not read what it is about, at least not from here. */
export function notificationOf(db: Database, session: Session, ID: number) {
  const row = db.get<NotificationRow>(
    `SELECT ${columns} FROM notifications WHERE ID = ? AND userID = ?`,
    ID,
    session.userID,
  )
  if (!row) return undefined
  const { find, quorlIDs } = entryReader(db, session)
  const entry = find(placeOf(row))
  const [record] = entry ? recordsOf(db, session, [{ row, entry }], quorlIDs) : []
  const isReadable = Boolean(record?.actions.length)
  return { place: placeOf(row), text: isReadable ? toldWith(row, textsFor(db, session.userID)) : '', record }
}
