import type { Answer, Id } from '../../../api/common.ts'
import type {
  ForwardAnswer,
  ForwardRequest,
  NotificationRecord,
  NotificationsAnswer,
  NotificationsPage,
  NotificationsRequest,
} from '../../../api/entries/notifications.ts'
import type { FastifyInstance } from 'fastify'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/house/access.ts'
import { escapeHtml } from '../../core/requests/pages.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record, text } from '../../core/requests/schemas.ts'
import { textsFor, type Texts } from '../../core/texts.ts'
import { hour, unixNow } from '../../core/time/time.ts'
import {
  ofAllLater,
  ofDeadlines,
  ofDeeds,
  ofFormerTime,
  ofMoments,
  ofMoves,
  ofTalk,
  ofTrouble,
  phrase,
  toldWith,
  withoutTime,
  type Action,
} from '../telling/actions.ts'
import { itemOf, type Entry, type EntryPlace } from '../entry.ts'
import { placeAndTime, timeText } from './moment.ts'
import { notificationsChanged } from '../telling/happenings.ts'
import { entryReader, readablePage } from '../openEntry.ts'
import { peopleByID } from '../people.ts'
import { remindOfDue } from './reminders.ts'

interface NotificationRow {
  ID: number
  kind: string
  entryID: number
  dayID: number
  action: Action
  createrID: number
  text: string
  commentID: number | null
  timestamp: number
  isAsked: 0 | 1
  isOpen: 0 | 1
}

/** So many entries a person looks through in the panel; the page of all notifications has the rest. */
const openEntries = 100
/** Of each so many happenings are shown. */
const rowsOfEntry = 20
const pageRows = 60

const isOfDeadline = ({ action }: NotificationRow) => ofDeadlines.includes(action)

const byAction = (rows: NotificationRow[]) => [...Map.groupBy(rows, ({ action }) => action).values()]

/** What is asked of her stays until she has looked; of all else, what was done last, and what was a problem. */
function headlines(rows: NotificationRow[]): NotificationRow[][] {
  const asked = rows.filter(row => row.isAsked && row.isOpen)
  if (asked.length) return byAction(asked)
  const others = rows.findIndex(({ action }) => action !== rows[0]!.action)
  const last = others < 0 ? rows : rows.slice(0, others)
  const trouble = rows.filter(({ action, isOpen }) => ofTrouble.includes(action) && isOpen)
  return [...byAction(trouble), trouble.includes(rows[0]!) ? [] : last].filter(alike => alike.length)
}

/** Some sentences bring their own end. */
const inOneLine = (sentences: string[]) =>
  sentences.filter(Boolean).reduce((said, next) => `${said}${/[.…;?？]$/.test(said) ? '' : '.'} ${next}`)

/** Several people may write the same. */
const ofWriters: readonly Action[] = [...ofTalk, ...ofDeeds]

/** Each change of an entry tells once more how it begins, and each reminder what it is about. */
const isToldFirst = ({ action, text, createrID }: NotificationRow, at: number, rows: NotificationRow[]) =>
  at === rows.findIndex(one => one.text === text && (one.createrID === createrID || !ofWriters.includes(action)))

/** As it can be said by now. */
function saidNow(action: Action, { when }: Entry, isSettled: boolean): Action {
  const passed = when ? unixNow() - when.time : -1
  if (action === 'start' && passed >= 0) return 'remind'
  if (action === 'due' && passed > hour) return 'escalation'
  // What she has seen, or is no longer invited to, asks nothing.
  return isSettled && ofMoves.includes(action) ? 'edit' : action
}

const inShort = (names: string[]) => names.slice(0, 3).join(', ') + (names.length > 3 ? ' …' : '')

interface Telling {
  entry: Entry
  texts: Texts
  /** When it is, as she reads it. */
  day: string
  /** She has looked at all of it. */
  isSettled: boolean
  nameOf: (row: NotificationRow) => string
}

/** What has happened, by whom, where and when: a sentence for each group in `told`. */
function headlineOf(told: NotificationRow[][], { entry, texts, day, isSettled, nameOf }: Telling): string {
  const newest = told.map(([row]) => row!)
  const isAllOf = (actions: readonly Action[]) => newest.every(({ action }) => actions.includes(action))
  const isOfLater = !newest.some(isOfDeadline) && newest.some(({ action }) => ofAllLater.includes(action))
  // The series may have ended since.
  const goesOn = day && isOfLater && entry.goesOn?.() !== false
  const time = goesOn ? texts.t('%time and all later dates', 'activity', { '%time': day }) : day
  const sentences = told.flatMap(alike => {
    const { action, isAsked, isOpen } = alike[0]!
    const said = phrase(saidNow(action, entry, isSettled), texts, inShort([...new Set(alike.map(nameOf))]), time)
    // It isn't done before she says so.
    return ofDeeds.includes(action) && isAsked && isOpen ? [texts.t('inEvaluationTaskState', 'tasks'), said] : said
  })
  const untimed = [...withoutTime, ...(isSettled ? ofFormerTime : ofMoves)]
  return inOneLine([...new Set(sentences), isAllOf(ofTalk) ? '' : placeAndTime(entry, isAllOf(untimed) ? '' : time)])
}

/** One record for all that happened on one entry, the newest first. */
function recordsOf(
  db: Database,
  session: Session,
  readable: { row: NotificationRow; entry: Entry }[],
  quorlIDs: number[],
): NotificationRecord[] {
  const people = peopleByID(db, new Set(readable.map(({ row }) => row.createrID)), quorlIDs)
  const texts = textsFor(db, session.userID)

  return [...Map.groupBy(readable, ({ entry }) => entry)].map(([entry, group]) => {
    const rows = group.map(({ row }) => row)
    const guest = entry.guest?.()
    const isGuest = ({ createrID }: NotificationRow) => createrID === guest?.userID
    const byWhom = (row: NotificationRow) => (isGuest(row) ? guest : people.get(row.createrID))
    const deadline = rows.find(isOfDeadline)
    const told = [...headlines(rows.filter(row => !isOfDeadline(row))), ...(deadline ? [[deadline]] : [])]
    const newest = told[0]![0]!
    // After forty short answers, nobody would see what is asked of her.
    const headlineFirst = [...new Set([...told.flat(), ...rows])]
    return {
      ...itemOf(entry),
      itemTitle: entry.title,
      quorlID: entry.quorlID,
      notificationIDs: rows.map(row => row.ID),
      timestamp: rows[0]!.timestamp,
      userID: newest.createrID,
      userPic: byWhom(newest)?.image ?? undefined,
      headline: headlineOf(told, {
        entry,
        texts,
        day: timeText(db, texts, entry, session),
        isSettled: rows.every(({ isOpen }) => !isOpen),
        nameOf: row => byWhom(row)?.name ?? '',
      }),
      texts: [],
      actionTypes: [...new Set(rows.map(row => row.action))],
      actions: headlineFirst
        .filter(row => row.text && (entry.mayReadWords?.(session.userID, row.action, row.createrID) ?? true))
        .filter(isToldFirst)
        .map(row => ({
          userID: row.createrID,
          text: escapeHtml(toldWith(row, texts)),
          ...(isGuest(row) && { rep: { guestName: guest!.name, guestPic: guest!.image } }),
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

const columns = 'ID, kind, entryID, dayID, action, createrID, text, commentID, timestamp, isAsked, isOpen'

const placeOf = ({ kind, entryID, dayID }: NotificationRow): EntryPlace => ({ kind, ID: entryID, dayID })

/** What a person still has to look at, as far as she may read it. Of very much, what is asked of her comes first. */
function openNotifications(db: Database, session: Session) {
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

/** When each person's app has shown her bell last. Those that are in front ask each minute. */
const looks = new WeakMap<Database, Map<number, number>>()

export const hasLookedSince = (db: Database, time: number): number[] =>
  [...(looks.get(db) ?? [])].flatMap(([userID, last]) => (last > time ? userID : []))

export function notifications(app: FastifyInstance) {
  const { db } = app
  const lastLooks = new Map<number, number>()
  looks.set(db, lastLooks)

  // Every device asks each minute, so "nothing new" has to cost next to nothing.
  app.post(
    '/notifications.json',
    { schema: { body: record<NotificationsRequest>({}, { lastNotificationID: id }) } },
    (request): NotificationsAnswer => {
      const session = sessionOf(request)
      const { userID } = session
      lastLooks.set(userID, unixNow())
      db.whenPossible(() => remindOfDue(db, userID))
      const lastNotificationID =
        db.get<{ lastChange: number }>('SELECT lastChange FROM notificationChanges WHERE userID = ?', userID)
          ?.lastChange ?? 0
      const { lastNotificationID: known } = request.body
      if (known !== undefined && Number(known) === lastNotificationID) return { success: true }
      const { found, quorlIDs } = openNotifications(db, session)
      return { success: true, notifications: recordsOf(db, session, found, quorlIDs), lastNotificationID }
    },
  )

  app.post(
    '/notifications/all',
    { schema: { body: record<{ first?: Id; quorlID?: Id }>({}, { first: id, quorlID: id }) } },
    (request): NotificationsPage => {
      const session = sessionOf(request)
      const { first, quorlID } = request.body
      const { find, quorlIDs } = entryReader(db, session)
      const findHere = (place: EntryPlace) => {
        const entry = find(place)
        return !quorlID || entry?.quorlID === Number(quorlID) ? entry : undefined
      }
      const { found, next, showMore } = readablePage(findHere, { first, size: pageRows }, before =>
        db.all<NotificationRow>(
          `SELECT ${columns} FROM notifications WHERE userID = ? AND ID < ? ORDER BY ID DESC LIMIT ?`,
          session.userID,
          before,
          pageRows,
        ),
      )
      return { success: true, notifications: recordsOf(db, session, found, quorlIDs), next, showMore }
    },
  )

  app.get(
    '/notification/delete',
    {
      config: { changes: true },
      schema: { querystring: record<{ notificationIDString: string }>({ notificationIDString: text(20_000) }) },
    },
    (request): Answer => {
      const { userID } = sessionOf(request)
      const IDs = request.query.notificationIDString.split('|').map(Number)
      db.transaction(() => {
        // Older ones on the same entry were not sent any more; they would come up in place of those swiped away.
        const { changes } = db.run(
          `UPDATE notifications SET isOpen = 0 WHERE ID IN (
             SELECT older.ID FROM json_each(?2) CROSS JOIN notifications AS named ON named.ID = value
               CROSS JOIN notifications AS older INDEXED BY openNotifications USING (userID, kind, entryID, dayID)
             WHERE named.userID = ?1 AND older.isOpen = 1 AND older.ID <= named.ID)`,
          userID,
          JSON.stringify(IDs),
        )
        if (changes) notificationsChanged(db, JSON.stringify([userID]))
      })
      return { success: true }
    },
  )

  // Whoever taps a pushed notification, or the link in a mail, gets the entry behind it.
  app.post(
    '/fwd.json',
    { schema: { body: record<ForwardRequest>({ actionID: id }, { safe: { type: 'boolean' } }) } },
    (request): ForwardAnswer => {
      const item = notificationOf(db, sessionOf(request), Number(request.body.actionID))?.record
      if (!item) throw new Refusal(404, 'This is no longer there.')
      return { success: true, item }
    },
  )
}
