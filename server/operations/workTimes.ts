import { hasValue, type Answer, type Id } from '../../api/common.ts'
import type { Day } from '../../api/days.ts'
import type { WorkTimeEntry } from '../../api/works/records.ts'
import type { FastifyInstance } from 'fastify'
import { known, type Database } from '../core/data/database.ts'
import { timezoneOf } from '../core/house/people.ts'
import { sessionOf } from '../core/requests/access.ts'
import { Refusal } from '../core/requests/refusal.ts'
import { id, record, text } from '../core/requests/schemas.ts'
import { periodOf } from '../core/time/period.ts'
import { day, unixNow } from '../core/time/time.ts'
import { endForgotten } from './forgottenTimes.ts'
import { giveWork, isLeftBehind } from './giveWork.ts'
import { basicSettingsOf } from './module.ts'
import { requireOverview } from './openWork.ts'
import { todayIn } from './planning/planDay.ts'

type Kind = WorkTimeEntry['type']

const isRunning = (db: Database, userID: number, type: Kind) =>
  !!db.get('SELECT 1 FROM workTimes WHERE userID = ? AND type = ? AND endTime IS NULL', userID, type)

const end = (db: Database, userID: number, type: Kind) =>
  db.run('UPDATE workTimes SET endTime = ? WHERE userID = ? AND type = ? AND endTime IS NULL', unixNow(), userID, type)

/** What somebody is not at goes to whoever comes next. */
function leaveWorks(db: Database, userID: number, today: Day) {
  const left = db.all<{ ID: number }>(
    `SELECT ID FROM works WHERE userID = ? AND day = ? AND ${isLeftBehind}`,
    userID,
    today,
  )
  for (const { ID } of left) giveWork(db, ID, null)
}

/** When people work, and when they rest. */
export function workTimes(app: FastifyInstance) {
  const { db } = app

  app.post('/workTime/workTime.json', (request): Answer & { result: WorkTimeEntry[] } => {
    db.whenPossible(() => endForgotten(db))
    const times = db.all<WorkTimeEntry>(
      'SELECT type, userID, startTime, endTime FROM workTimes WHERE userID = ? AND startTime > ? ORDER BY startTime',
      sessionOf(request).userID,
      unixNow() - 2 * day,
    )
    return { success: true, result: times.map(known) }
  })

  app.post<{ Body: { type: Kind; state: 'start' | 'end' } }>(
    '/workTime/workTimeSet',
    { schema: { body: record({ type: { enum: ['work', 'pause'] }, state: { enum: ['start', 'end'] } }) } },
    (request): Answer & { reloadWork: boolean } => {
      const { userID, homequorlID } = sessionOf(request)
      const { type, state } = request.body
      const leaves =
        type === 'work' &&
        state === 'end' &&
        hasValue(basicSettingsOf(db, homequorlID, 'housekeeping').activateShiftOption)
      db.transaction(() => {
        endForgotten(db)
        if (state === 'end') end(db, userID, type)
        // A second tap begins nothing new.
        else if (!isRunning(db, userID, type)) db.insert('workTimes', { userID, type, startTime: unixNow() })
        if (type === 'work' && state === 'end') end(db, userID, 'pause')
        if (leaves) leaveWorks(db, userID, todayIn(db, homequorlID))
      })
      return { success: true, reloadWork: leaves }
    },
  )

  app.post<{ Body: { startTime: string; endTime: string; quorlID: Id; users: Id[]; onlyOpenWorkTime?: boolean } }>(
    '/workTime/workTimeAll.json',
    {
      schema: {
        body: record(
          { startTime: text(10), endTime: text(10), quorlID: id, users: { type: 'array', items: id, maxItems: 5000 } },
          { onlyOpenWorkTime: { type: 'boolean' } },
        ),
      },
    },
    (request): Answer & { result: Record<string, WorkTimeEntry[]> } => {
      const { startTime, endTime, users, onlyOpenWorkTime } = request.body
      const { quorlID } = requireOverview(request, request.body.quorlID)
      const { userID } = sessionOf(request)
      const period = periodOf(timezoneOf(db, userID), { periodStart: startTime, periodEnd: endTime })
      if (period.start === undefined || period.end === undefined) throw new Refusal(400, 'Please enter a valid date')
      db.whenPossible(() => endForgotten(db))
      const times = db.all<WorkTimeEntry>(
        `SELECT type, workTimes.userID, startTime, endTime FROM workTimes JOIN memberships USING (userID)
         WHERE quorlID = ?1 AND workTimes.userID IN (SELECT value FROM json_each(?2))
           AND startTime < ?4 AND coalesce(endTime, unixepoch()) >= ?3 AND (endTime IS NULL OR ?5 = 0)
         ORDER BY startTime`,
        quorlID,
        JSON.stringify(users.map(Number)),
        period.start,
        period.end,
        onlyOpenWorkTime ? 1 : 0,
      )
      return { success: true, result: Object.fromEntries(Map.groupBy(times.map(known), one => String(one.userID))) }
    },
  )
}
