import { hasValue, type Answer, type Id } from '../../../api/common.ts'
import type { Day } from '../../../api/time/days.ts'
import type { OwnTimes, WorkTimeEntry, WorkTimeRequest } from '../../../api/operations/works/records.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { omitNulls, type Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema, timeSchema } from '../../core/requests/schemas.ts'
import { tapTime } from '../../core/requests/tapTime.ts'
import { toUnixTime, parseDay } from '../../core/time/localTime.ts'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { endForgotten, maxTimeSeconds } from './forgottenTimes.ts'
import { assignWork, isReassignableSql } from '../works/assignWork.ts'
import { basicSettingsOf } from '../operationsSettings.ts'
import { requireOverviewAccess } from '../works/openWork.ts'
import { dayIn } from '../works/days.ts'

type Kind = WorkTimeEntry['type']

const isRunning = (db: Database, userID: number, type: Kind, time = unixNow()) =>
  !!db.get(
    'SELECT 1 FROM workTimes WHERE userID = ?1 AND type = ?2 AND startTime <= ?3 AND coalesce(endTime, ?3 + 1) > ?3',
    userID,
    type,
    time,
  )

/**
 * Ends the work times or breaks that were running at `time`. If one of them was already ended as forgotten, a late
 * request corrects its end. If the user has started another one since, the older one ends there.
 */
const endTimes = (db: Database, userID: number, type: Kind, time: number) =>
  db.run(
    `UPDATE workTimes SET isForgotten = 0, endTime = min(?3, coalesce(
       (SELECT min(startTime) FROM workTimes AS next
        WHERE next.userID = ?1 AND next.type = ?2 AND next.startTime > workTimes.startTime), ?3))
     WHERE userID = ?1 AND type = ?2 AND startTime BETWEEN ?3 - ?4 AND ?3 AND (endTime IS NULL OR isForgotten)`,
    userID,
    type,
    time,
    maxTimeSeconds,
  )

/**
 * Unassigns the open rooms of a user who goes home, so that the next shift gets them. Maintenance stays assigned. If
 * the shift began the day before, and the user hasn't done anything today, they will come back for today's rooms.
 */
function unassignRooms(db: Database, userID: number, quorlID: number, today: Day) {
  const openWorks = db.all<{ ID: number }>(
    `SELECT ID FROM works
     WHERE userID = ?1 AND day = ?2 AND quorlID = ?4 AND flavour = 'housekeeping' AND ${isReassignableSql} AND (
       coalesce((SELECT max(startTime) FROM workTimes WHERE userID = ?1 AND type = 'work'), ?3) >= ?3
       OR EXISTS (SELECT 1 FROM works AS begun JOIN workChanges ON workID = begun.ID
         WHERE begun.userID = ?1 AND day = ?2 AND workChanges.userID = ?1))`,
    userID,
    today,
    toUnixTime({ day: today, seconds: 0 }, timezoneOfQuorl(db, quorlID)),
    quorlID,
  )
  for (const { ID } of openWorks) assignWork(db, ID, null)
}

const hasShifts = (db: Database, quorlID: number) =>
  hasValue(basicSettingsOf(db, quorlID, 'housekeeping').activateShiftOption)

/** Whether the user has rooms to clean today. Maintenance doesn't count, since it stays assigned when they go home. */
const hasRoomsToday = (db: Database, userID: number, quorlID: number) =>
  !!db.get(
    "SELECT 1 FROM works WHERE userID = ? AND day = ? AND quorlID = ? AND flavour = 'housekeeping' LIMIT 1",
    userID,
    dayIn(db, quorlID, unixNow()),
    quorlID,
  )

/** Starts or ends the working time or a break. When users go home, the next shift gets their open rooms. */
function setWorkTime(request: FastifyRequest<{ Body: WorkTimeRequest }>): Answer & { reloadWork: boolean } {
  const { db } = request.server
  const { userID, homequorlID } = sessionOf(request)
  const { type, state } = request.body
  const tappedTime = tapTime(request)
  return db.transaction(() => {
    endForgotten(db)
    if (state === 'start') {
      // A second tap on "Start" doesn't start another work time or break.
      const hasStarted = isRunning(db, userID, type, tappedTime)
      if (!hasStarted) db.insert('workTimes', { userID, type, startTime: tappedTime })
      return { success: true, reloadWork: false }
    }

    endTimes(db, userID, type, tappedTime)
    if (type === 'pause') return { success: true, reloadWork: false }
    endTimes(db, userID, 'pause', tappedTime)
    // If the request was queued offline, the user may have started to work again since.
    const handsOverRooms = !isRunning(db, userID, 'work') && hasShifts(db, homequorlID)
    if (handsOverRooms) unassignRooms(db, userID, homequorlID, dayIn(db, homequorlID, tappedTime))
    return { success: true, reloadWork: handsOverRooms }
  })
}

interface TimesRequest {
  startTime: string
  endTime: string
  quorlID: Id
  users: Id[]
  onlyOpenWorkTime?: boolean
}

/** Returns the working times and breaks of these users, by user ID. */
function listTimes(
  request: FastifyRequest<{ Body: TimesRequest }>,
): Answer & { result: Record<string, WorkTimeEntry[]> } {
  const { db } = request.server
  const { startTime, endTime, users, onlyOpenWorkTime } = request.body
  const { quorlID, flavours } = requireOverviewAccess(request, request.body.quorlID)
  const timezone = timezoneOfQuorl(db, quorlID)
  const firstDay = parseDay(startTime)
  const lastDay = parseDay(endTime)
  if (firstDay === undefined || lastDay === undefined) throw new HttpError(400, 'Please enter a valid date')
  db.tryToWrite(() => endForgotten(db))
  const times = db.all<WorkTimeEntry>(
    // Working times are personal: return only those of users whose work the reader manages on these days.
    `SELECT type, userID, startTime, endTime FROM workTimes
     WHERE userID IN (
         SELECT userID FROM works WHERE quorlID = ?1 AND userID IN (SELECT value FROM json_each(?2))
           AND day BETWEEN ?7 AND ?8 AND flavour IN (SELECT value FROM json_each(?9)))
       AND startTime BETWEEN ?3 - ?6 AND ?4 - 1 AND coalesce(endTime, unixepoch()) >= ?3
       AND (endTime IS NULL OR ?5 = 0)
     ORDER BY startTime`,
    quorlID,
    JSON.stringify(users.map(Number)),
    toUnixTime({ day: firstDay, seconds: 0 }, timezone),
    toUnixTime({ day: lastDay + 1, seconds: 0 }, timezone),
    onlyOpenWorkTime ? 1 : 0,
    maxTimeSeconds,
    firstDay,
    lastDay,
    JSON.stringify(flavours),
  )
  const timesByUser = Map.groupBy(times.map(omitNulls), entry => String(entry.userID))
  return { success: true, result: Object.fromEntries(timesByUser) }
}

/** Routes for working times and breaks. */
export function workTimeRoutes(app: FastifyInstance) {
  const { db } = app

  app.post('/workTime/workTime.json', (request): OwnTimes => {
    const { userID, homequorlID } = sessionOf(request)
    db.tryToWrite(() => endForgotten(db))
    const times = db.all<WorkTimeEntry>(
      'SELECT type, userID, startTime, endTime FROM workTimes WHERE userID = ? AND startTime > ? ORDER BY startTime',
      userID,
      unixNow() - 2 * secondsPerDay,
    )
    const handsOverRooms = hasShifts(db, homequorlID) && hasRoomsToday(db, userID, homequorlID)
    return { success: true, result: times.map(omitNulls), leavesRooms: handsOverRooms }
  })

  app.post(
    '/workTime/workTimeSet',
    {
      schema: {
        body: objectSchema<WorkTimeRequest>(
          { type: { enum: ['work', 'pause'] }, state: { enum: ['start', 'end'] } },
          { createTime: timeSchema },
        ),
      },
    },
    setWorkTime,
  )

  app.post(
    '/workTime/workTimeAll.json',
    {
      schema: {
        body: objectSchema<TimesRequest>(
          {
            startTime: stringSchema(10),
            endTime: stringSchema(10),
            quorlID: idSchema,
            users: { type: 'array', items: idSchema, maxItems: 5000 },
          },
          { onlyOpenWorkTime: { type: 'boolean' } },
        ),
      },
    },
    listTimes,
  )
}
