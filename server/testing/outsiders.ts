import type { FastifyInstance } from 'fastify'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileToken } from '../core/accounts/fileTokens.ts'
import { createSession, xsrfToken } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { createUploadSession } from '../entries/files/uploadSessions.ts'
import {
  publicTables,
  memberTables,
  markTexts,
  rememberRows,
  secretOfDirectory,
  secretOfEntries,
  type Row,
} from './damage.ts'
import { countChanges, send, withRollback, withFields, type Fields, type SentRequest } from './sentRequests.ts'

const [lake, eve, otto] = [1_000_001, 1_000_002, 1_000_003]

const outsidersSql = [
  `INSERT INTO quorls (ID, name, language, mainColor, timezone, createTime, lastChange)
   VALUES (${lake}, 'Lake', 'en_US.utf8.stavora', '0b6b62', 'Europe/London', 1, 1)`,
  `INSERT INTO users (ID, name, homequorlID, lastChange) VALUES (${eve}, 'Eve', ${lake}, 1), (${otto}, 'Otto', 1, 1)`,
  `INSERT INTO memberships (quorlID, userID, states)
   VALUES (${lake}, ${eve}, ''), (1, ${otto}, 'external,noNews,noIdeas,noHandovers,noMembers')`,
  `INSERT INTO groups (ID, quorlID, name, isPublic) VALUES (${lake}, ${lake}, 'Admin', 0)`,
  `INSERT INTO groupMembers (groupID, userID) VALUES (${lake}, ${eve})`,
]

interface Outsider {
  name: string
  headers: Record<string, string>
  /** Values of this user that replace those of the original sender. */
  ownValues: Fields
  isOwn: (row: Row) => boolean
  /** The tables that this user can read, and may refer to. */
  readableTables: string[]
  secrets: string[]
}

function signInOutsider(
  db: Database,
  userID: number,
  quorlID: number,
  rest: Pick<Outsider, 'name' | 'readableTables' | 'secrets'>,
): Outsider {
  const sessionID = createSession(db, userID, { deviceID: '', appOS: '', webAppVersion: '' })
  const ownValues = { quorlID, ticket: createUploadSession(db, userID, null), SI: fileToken(db, sessionID) }
  const keys = db.all<Row>(
    'SELECT hash FROM sessions WHERE userID = ?1 UNION SELECT ticket FROM uploadSessions WHERE userID = ?1',
    userID,
  )
  const ownKeys: unknown[] = [userID, ...keys.map(({ hash }) => hash)]
  if (quorlID === lake) ownKeys.push(lake)
  return {
    ...rest,
    headers: { 'x-si': sessionID, 'x-xsrf-token': xsrfToken(sessionID) },
    ownValues,
    isOwn: row => Object.values(row).some(value => ownKeys.includes(value)),
  }
}

/**
 * Repeats each request as users without access: Eve administers another hotel, and Otto is an external user. They must
 * not learn anything, and not change anything of other users. The server can't be used afterwards.
 */
export async function sendAsOutsiders(app: FastifyInstance, requests: SentRequest[]): Promise<string[]> {
  const { db, settings } = app
  const faults = new Set<string>()
  db.transaction(() => markTexts(db))
  const files = join(settings.dataDir, 'files')
  for (const file of readdirSync(files)) writeFileSync(join(files, file), secretOfEntries)
  for (const statement of outsidersSql) db.run(statement)
  const outsiders = [
    signInOutsider(db, eve, lake, {
      name: 'An administrator of another hotel',
      readableTables: publicTables,
      secrets: [secretOfDirectory, secretOfEntries],
    }),
    signInOutsider(db, otto, 1, { name: 'An external user', readableTables: memberTables, secrets: [secretOfEntries] }),
  ]
  app.responseCache.clear()
  const findDamage = rememberRows(db)

  async function trySending(request: SentRequest, outsider: Outsider) {
    const headers = { ...outsider.headers }
    const contentType = request.headers['content-type']
    if (contentType) headers['content-type'] = contentType
    const countBefore = countChanges(app)
    const { body } = await send(app, { ...request, headers })

    const damage: string[] = []
    const leakPosition = outsider.secrets.map(secret => body.indexOf(secret)).find(position => position >= 0)
    if (leakPosition !== undefined) {
      damage.push(`learns ${body.slice(Math.max(0, leakPosition - 100), leakPosition + 20)}`)
    }
    const hasChangedData = countChanges(app) !== countBefore
    if (hasChangedData) damage.push(...findDamage(outsider.isOwn, outsider.readableTables))
    const { method, route, params, query } = request
    const input = JSON.stringify({ params, query, body: request.body }).slice(0, 500)
    for (const description of damage) faults.add(`${outsider.name} ${description}\n  by ${method} ${route} ${input}`)
  }

  const uniqueRequests = new Map(
    requests.map(request => {
      const { method, route, params, query, body } = request
      return [JSON.stringify([method, route, params, query, body]), request]
    }),
  )
  for (const request of uniqueRequests.values()) {
    // Skip public requests: with a password or a key in the URL, everybody has the same access. Only URLs of files
    // contain the session.
    if (request.isPublic && !('SI' in request.query)) continue
    for (const outsider of outsiders) {
      const requestWithOwnValues = withFields(request, outsider.ownValues)
      await withRollback(app, () => trySending(request, outsider))
      await withRollback(app, () => trySending(requestWithOwnValues, outsider))
    }
  }
  return [...faults]
}
