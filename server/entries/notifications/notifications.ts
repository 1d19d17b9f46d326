/** What the app asks about notices: its bell, the page of all, what was swiped away, and where a link in a mail leads. */
import type { Answer, Id } from '../../../api/common.ts'
import type {
  ForwardAnswer,
  ForwardRequest,
  NotificationsAnswer,
  NotificationsPage,
  NotificationsRequest,
} from '../../../api/entries/notifications.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record, text } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import type { EntryPlace } from '../entry.ts'
import { entryReader, readablePage } from '../openEntry.ts'
import { notificationsChanged } from '../telling/happenings.ts'
import { columns, notificationOf, openNotifications, recordsOf, type NotificationRow } from './openNotices.ts'
import { remindOfDue } from './reminders.ts'

const pageRows = 60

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
      if (!item) throw new Refusal(404, 'This no longer exists.')
      return { success: true, item }
    },
  )
}
