import type { ActivityAnswer, ActivityQuery, ActivityRow } from '../../api/analytics/activity.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { objectSchema, timeSchema } from '../core/requests/schemas.ts'
import { hotels } from './requests.ts'
import { requireMetricAccess } from './rights.ts'

const membersSql = `memberships
  WHERE quorlID IN (SELECT value FROM json_each(?1)) AND isActivated != '0'`

/**
 * SQL: when each user last used the app. The time of the last login isn't enough, since some users stay signed in for
 * months.
 */
const usersSql = `
  SELECT quorlID, userID AS one, 0 AS isSignedIn, max(
    coalesce((SELECT lastLogin FROM users WHERE ID = userID), 0),
    coalesce((SELECT max(lastUse) FROM sessions WHERE sessions.userID = memberships.userID), 0),
    coalesce((SELECT max(lastUse) FROM knownDevices WHERE knownDevices.userID = memberships.userID), 0)) AS lastUse
  FROM ${membersSql}`

/** SQL: the devices that are used in each hotel. A device that several users share counts once. */
const devicesSql = `
  SELECT quorlID, deviceID AS one, max(isSignedIn) AS isSignedIn, max(lastUse) AS lastUse
  FROM (SELECT quorlID, userID FROM ${membersSql}) JOIN (
    SELECT userID, deviceID, lastUse, 0 AS isSignedIn FROM knownDevices
    UNION ALL SELECT userID, deviceID, lastUse, 1 FROM sessions WHERE deviceID != '') USING (userID)
  GROUP BY quorlID, deviceID`

/** Counts the users or devices of hotels: all of them, the active ones, and those used since `last30` and `last7`. */
export function countActivity(
  db: Database,
  what: 'people' | 'devices',
  quorlIDs: number[],
  last30: number,
  last7: number,
): Omit<ActivityAnswer, 'success'> {
  const countsSql = `count(lastUse) AS overall,
    count(*) FILTER (WHERE isSignedIn OR lastUse >= ?2) AS active,
    count(*) FILTER (WHERE lastUse >= ?3) AS last30,
    count(*) FILTER (WHERE lastUse >= ?4) AS last7`
  const rows = db.all<ActivityRow>(
    `WITH each AS MATERIALIZED (${what === 'people' ? usersSql : devicesSql})
     SELECT ID AS quorlID, ${countsSql} FROM quorls LEFT JOIN each ON quorlID = ID
     WHERE ID IN (SELECT value FROM json_each(?1)) GROUP BY ID
     UNION ALL
     SELECT 0, ${countsSql}
     FROM (SELECT max(isSignedIn) AS isSignedIn, max(lastUse) AS lastUse FROM each GROUP BY one)`,
    JSON.stringify(quorlIDs),
    // Users are active if they have ever signed in, devices if they are signed in or were used recently.
    what === 'people' ? 1 : last30,
    last30,
    last7,
  )
  // The row of hotel 0 has the total, in which a user of several hotels counts once.
  const { quorlID: totalID, ...total } = rows.find(({ quorlID }) => quorlID === 0)!
  return { result: rows.filter(({ quorlID }) => quorlID !== totalID), all: total }
}

/** Routes that return the number of users and devices of each hotel. */
export function activityTableRoutes(app: FastifyInstance) {
  function answerFor(request: FastifyRequest<{ Body: ActivityQuery }>, what: 'people' | 'devices'): ActivityAnswer {
    const quorlIDs = [...new Set(request.body.quorls.map(Number))]
    requireMetricAccess(request, 'member', quorlIDs)
    // The last two times are 30 and 7 days ago.
    const [last30 = 0, last7 = 0] = request.body.minTime.slice(-2)
    return { success: true, ...countActivity(app.db, what, quorlIDs, last30, last7) }
  }

  const schemaWithTimes = (count: number) => ({
    body: objectSchema<ActivityQuery>({
      quorls: hotels,
      minTime: { type: 'array', items: timeSchema, minItems: count, maxItems: count },
    }),
  })
  app.post('/analytics/getActiveUsers', { schema: schemaWithTimes(3) }, request => answerFor(request, 'people'))
  app.post('/analytics/getActiveDevices', { schema: schemaWithTimes(2) }, request => answerFor(request, 'devices'))
}
