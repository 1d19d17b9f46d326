import type { ActivityAnswer, ActivityQuery, ActivityRow } from '../../api/analytics/activity.ts'
import type { FastifyInstance } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { record, time } from '../core/requests/schemas.ts'
import { hotels } from './requests.ts'
import { requireFigures } from './rights.ts'

const membersOf = `memberships
  WHERE quorlID IN (SELECT value FROM json_each(?1)) AND isActivated != '0'`

/** Whoever stays signed in for months is no less active than who signs in every morning. */
const people = `
  SELECT quorlID, userID AS one, 0 AS isSignedIn, max(
    coalesce((SELECT lastLogin FROM users WHERE ID = userID), 0),
    coalesce((SELECT max(lastUse) FROM sessions WHERE sessions.userID = memberships.userID), 0),
    coalesce((SELECT max(lastUse) FROM knownDevices WHERE knownDevices.userID = memberships.userID), 0)) AS lastUse
  FROM ${membersOf}`

/** One that several people share counts once. */
const devices = `
  SELECT quorlID, deviceID AS one, max(isSignedIn) AS isSignedIn, max(lastUse) AS lastUse
  FROM (SELECT quorlID, userID FROM ${membersOf}) JOIN (
    SELECT userID, deviceID, lastUse, 0 AS isSignedIn FROM knownDevices
    UNION ALL SELECT userID, deviceID, lastUse, 1 FROM sessions WHERE deviceID != '') USING (userID)
  GROUP BY quorlID, deviceID`

/** How many people or devices hotels reach, and how many of them since these two moments. */
export function activityOf(
  db: Database,
  what: 'people' | 'devices',
  quorlIDs: number[],
  last30: number,
  last7: number,
): Omit<ActivityAnswer, 'success'> {
  const counted = `count(lastUse) AS overall,
    count(*) FILTER (WHERE isSignedIn OR lastUse >= ?2) AS active,
    count(*) FILTER (WHERE lastUse >= ?3) AS last30,
    count(*) FILTER (WHERE lastUse >= ?4) AS last7`
  const rows = db.all<ActivityRow>(
    `WITH each AS MATERIALIZED (${what === 'people' ? people : devices})
     SELECT ID AS quorlID, ${counted} FROM quorls LEFT JOIN each ON quorlID = ID
     WHERE ID IN (SELECT value FROM json_each(?1)) GROUP BY ID
     UNION ALL
     SELECT 0, ${counted}
     FROM (SELECT max(isSignedIn) AS isSignedIn, max(lastUse) AS lastUse FROM each GROUP BY one)`,
    JSON.stringify(quorlIDs),
    // People were active when they have ever signed in, and devices while they are in use.
    what === 'people' ? 1 : last30,
    last30,
    last7,
  )
  const { quorlID: none, ...all } = rows.find(({ quorlID }) => !quorlID)!
  return { result: rows.filter(({ quorlID }) => quorlID !== none), all }
}

/** How many people a hotel reaches with the app, and on how many devices. */
export function activity(app: FastifyInstance) {
  for (const [path, what, moments] of [
    ['getActiveUsers', 'people', 3],
    ['getActiveDevices', 'devices', 2],
  ] as const) {
    const minTime = { type: 'array', items: time, minItems: moments, maxItems: moments }
    app.post(
      `/analytics/${path}`,
      { schema: { body: record<ActivityQuery>({ quorls: hotels, minTime }) } },
      (request): ActivityAnswer => {
        const quorlIDs = [...new Set(request.body.quorls.map(Number))]
        requireFigures(request, 'member', quorlIDs)
        const [last30 = 0, last7 = 0] = request.body.minTime.slice(-2)
        return { success: true, ...activityOf(app.db, what, quorlIDs, last30, last7) }
      },
    )
  }
}
