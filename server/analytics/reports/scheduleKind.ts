import type { FastifyInstance } from 'fastify'
import { ownSession } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { adminsOf } from '../../core/house/rights.ts'
import type { EntryKind } from '../../entries/entryKind.ts'
import { notify, settle, tellNoLonger } from '../../entries/telling/happenings.ts'
import { mayOpenReport } from './reportTypes.ts'
import type { ScheduleRow } from './scheduleRow.ts'

const kind = 'report'
const placeOf = ({ ID }: Pick<ScheduleRow, 'ID'>) => ({ kind, ID, dayID: 0 })

/** A report that comes by itself: people hear when it does no longer. */
export const scheduleKind: EntryKind = {
  name: kind,
  find(db, ID) {
    const row = db.get<ScheduleRow>('SELECT * FROM reportSchedules WHERE ID = ?', ID)
    if (!row) return undefined
    const { quorlID, reportName, createrID, createTime } = row
    return {
      ...placeOf(row),
      quorlID,
      title: reportName,
      createrID,
      createTime,
      itemType: kind,
      // Its screen asks by itself who may look at it.
      mayRead: userID =>
        !!db.get('SELECT 1 FROM notifications WHERE kind = ? AND entryID = ? AND userID = ?', kind, ID, userID),
      rights: () => ({ comment: false, edit: false, close: false }),
      takesPart: () => [],
    }
  },
}

const colleaguesAt = (db: Database, addresses: string[]) =>
  db
    .all<{ ID: number }>(
      'SELECT ID FROM users WHERE email COLLATE NOCASE IN (SELECT value FROM json_each(?))',
      JSON.stringify(addresses),
    )
    .map(({ ID }) => ID)

/**
 * Nobody has it made any more. Those who may take it over hear so: administrators, its readers, and whoever has ordered
 * it. To be called in the transaction that pauses it.
 */
export function tellOfPause(app: FastifyInstance, schedule: ScheduleRow) {
  const { db } = app
  const { quorlID, createrID: userID, recipientEmails } = schedule
  const people = [userID, ...adminsOf(db, quorlID), ...colleaguesAt(db, recipientEmails.split(';'))]
  const mayOpen = (userID: number) =>
    mayOpenReport({ server: app, session: ownSession(db, userID) }, schedule, [quorlID])
  notify(db, { entry: { ...placeOf(schedule), quorlID }, action: 'stop', userID }, people.filter(mayOpen))
}

/** She has looked why. */
export const pauseIsSeen = (db: Database, schedule: ScheduleRow, userID: number) =>
  db.whenPossible(() => settle(db, placeOf(schedule), userID))

/** It comes again, or nobody wants it any more. */
export const pauseIsOver = (db: Database, schedule: Pick<ScheduleRow, 'ID'>) => tellNoLonger(db, placeOf(schedule))
