/**
 * Routes for notifications: the notification list, the page of all notifications, dismissing them, and finding the
 * entry behind a link.
 */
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
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import type { EntryRef } from '../entry.ts'
import { entryReader, readablePage } from '../requireEntry.ts'
import { invalidateNotifications } from './notify.ts'
import {
  notificationColumns,
  findNotification,
  unreadNotifications,
  notificationRecords,
  type NotificationRow,
} from './unreadNotifications.ts'
import { createDueReminders } from './reminders.ts'

const pageSize = 60

/**
 * When each user's app last loaded the notification list, in Unix seconds. Apps in the foreground do so every minute.
 */
const pollTimes = new WeakMap<Database, Map<number, number>>()

export function usersActiveSince(db: Database, time: number): number[] {
  const lastPolls = [...(pollTimes.get(db) ?? [])]
  return lastPolls.filter(([, pollTime]) => pollTime > time).map(([userID]) => userID)
}

export function notificationRoutes(app: FastifyInstance) {
  const { db } = app
  const lastPolls = new Map<number, number>()
  pollTimes.set(db, lastPolls)

  // Every device polls once a minute, so the response must cost next to nothing if nothing is new.
  app.post(
    '/notifications.json',
    { schema: { body: objectSchema<NotificationsRequest>({}, { lastNotificationID: idSchema }) } },
    (request): NotificationsAnswer => {
      const session = sessionOf(request)
      const { userID } = session
      lastPolls.set(userID, unixNow())
      db.tryToWrite(() => createDueReminders(db, userID))
      // This number, which the app calls `lastNotificationID`, increases with each change of the user's notifications.
      const row = db.get<{ lastChange: number }>('SELECT lastChange FROM notificationChanges WHERE userID = ?', userID)
      const lastChange = row?.lastChange ?? 0
      const { lastNotificationID: knownChange } = request.body
      const isUpToDate = knownChange !== undefined && Number(knownChange) === lastChange
      if (isUpToDate) return { success: true }
      const { found, quorlIDs } = unreadNotifications(db, session)
      const notifications = notificationRecords(db, session, found, quorlIDs)
      return { success: true, notifications, lastNotificationID: lastChange }
    },
  )

  app.post(
    '/notifications/all',
    { schema: { body: objectSchema<{ first?: Id; quorlID?: Id }>({}, { first: idSchema, quorlID: idSchema }) } },
    (request): NotificationsPage => {
      const session = sessionOf(request)
      const { first, quorlID } = request.body
      const { findReadable, quorlIDs } = entryReader(db, session)
      const findRequested = (entryRef: EntryRef) => {
        const entry = findReadable(entryRef)
        const isRequested = !quorlID || entry?.quorlID === Number(quorlID)
        return isRequested ? entry : undefined
      }
      const { found, next, showMore } = readablePage(findRequested, { first, size: pageSize }, before =>
        db.all<NotificationRow>(
          `SELECT ${notificationColumns} FROM notifications WHERE userID = ? AND ID < ? ORDER BY ID DESC LIMIT ?`,
          session.userID,
          before,
          pageSize,
        ),
      )
      return { success: true, notifications: notificationRecords(db, session, found, quorlIDs), next, showMore }
    },
  )

  app.get(
    '/notification/delete',
    {
      config: { changes: true },
      schema: {
        querystring: objectSchema<{ notificationIDString: string }>({ notificationIDString: stringSchema(20_000) }),
      },
    },
    (request): Answer => {
      const { userID } = sessionOf(request)
      const IDs = request.query.notificationIDString.split('|').map(Number)
      db.transaction(() => {
        // Older notifications on the same entry weren't sent; they would appear in place of the dismissed ones.
        const { changes } = db.run(
          `UPDATE notifications SET isOpen = 0 WHERE ID IN (
             SELECT older.ID FROM json_each(?2) CROSS JOIN notifications AS named ON named.ID = value
               CROSS JOIN notifications AS older INDEXED BY openNotifications USING (userID, kind, entryID, dayID)
             WHERE named.userID = ?1 AND older.isOpen = 1 AND older.ID <= named.ID)`,
          userID,
          JSON.stringify(IDs),
        )
        if (changes) invalidateNotifications(db, JSON.stringify([userID]))
      })
      return { success: true }
    },
  )

  // Returns the entry behind a push notification, or behind a link in an email.
  app.post(
    '/fwd.json',
    { schema: { body: objectSchema<ForwardRequest>({ actionID: idSchema }, { safe: { type: 'boolean' } }) } },
    (request): ForwardAnswer => {
      const item = findNotification(db, sessionOf(request), Number(request.body.actionID))?.record
      if (!item) throw new HttpError(404, 'This no longer exists.')
      return { success: true, item }
    },
  )
}
