import type { FastifyInstance } from 'fastify'
import { backgroundSession } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { adminsOf } from '../../core/org/rights.ts'
import type { EntryKind } from '../../entries/entryKind.ts'
import { notify, markNotificationsRead, resolveNotifications } from '../../entries/notifications/notify.ts'
import { canOpenReport } from './reportTypes.ts'
import type { ScheduleRow } from './scheduleRow.ts'

const kind = 'report'
const scheduleRef = ({ ID }: Pick<ScheduleRow, 'ID'>) => ({ kind, ID, dayID: 0 })

/** A scheduled report as an entry, so that users can be notified when it is paused. */
export const scheduleKind: EntryKind = {
  name: kind,
  find(db, ID) {
    const row = db.get<ScheduleRow>('SELECT * FROM reportSchedules WHERE ID = ?', ID)
    if (!row) return undefined
    const { quorlID, reportName, createrID, createTime } = row
    return {
      ...scheduleRef(row),
      quorlID,
      title: reportName,
      createrID,
      createTime,
      itemType: kind,
      // Users may read this entry if they were notified about it. The page of the schedule checks their access itself.
      mayRead: userID =>
        !!db.get('SELECT 1 FROM notifications WHERE kind = ? AND entryID = ? AND userID = ?', kind, ID, userID),
      rights: () => ({ comment: false, edit: false, close: false }),
      getParticipants: () => [],
    }
  },
}

function usersByAddress(db: Database, addresses: string[]): number[] {
  const users = db.all<{ ID: number }>(
    'SELECT ID FROM users WHERE email COLLATE NOCASE IN (SELECT value FROM json_each(?))',
    JSON.stringify(addresses),
  )
  return users.map(({ ID }) => ID)
}

/**
 * Notifies users that a schedule was paused: its creator, its recipients and administrators, if they may open its
 * documents. Call this inside the transaction that pauses it.
 */
export function notifyPaused(app: FastifyInstance, schedule: ScheduleRow) {
  const { db } = app
  const { quorlID, createrID, recipientEmails } = schedule
  const recipients = [createrID, ...adminsOf(db, quorlID), ...usersByAddress(db, recipientEmails.split(';'))]
  const mayOpen = (userID: number) =>
    canOpenReport({ server: app, session: backgroundSession(db, userID) }, schedule, [quorlID])
  const activity = { entry: { ...scheduleRef(schedule), quorlID }, action: 'stop' as const, userID: createrID }
  notify(db, activity, recipients.filter(mayOpen))
}

/** Marks the notification about a pause as read, after the user has opened the schedule. */
export const markPauseRead = (db: Database, schedule: ScheduleRow, userID: number) =>
  db.tryToWrite(() => markNotificationsRead(db, scheduleRef(schedule), userID))

/** Resolves the notifications about a pause, after the schedule was resumed or deleted. */
export const resolvePause = (db: Database, schedule: Pick<ScheduleRow, 'ID'>) =>
  resolveNotifications(db, scheduleRef(schedule))
