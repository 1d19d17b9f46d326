import type { FastifyInstance } from 'fastify'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileToken } from '../core/accounts/fileTokens.ts'
import { openSession, xsrfToken } from '../core/accounts/sessions.ts'
import type { Database } from '../core/data/database.ts'
import { openUploads } from '../entries/files/uploadSessions.ts'
import { common, directory, markTexts, rememberRows, secretOfDirectory, secretOfEntries, type Row } from './harm.ts'
import { changesSoFar, send, takenBack, withFields, type Fields, type SentRequest } from './sentRequests.ts'

const [lake, eve, otto] = [1_000_001, 1_000_002, 1_000_003]

const people = [
  `INSERT INTO quorls (ID, name, language, mainColor, timezone, createTime, lastChange)
   VALUES (${lake}, 'Lake', 'en_US.utf8.stavora', '0b6b62', 'Europe/London', 1, 1)`,
  `INSERT INTO users (ID, name, homequorlID, lastChange) VALUES (${eve}, 'Eve', ${lake}, 1), (${otto}, 'Otto', 1, 1)`,
  `INSERT INTO memberships (quorlID, userID, states)
   VALUES (${lake}, ${eve}, ''), (1, ${otto}, 'external,noNews,noIdeas,noHandovers,noMembers')`,
  `INSERT INTO groups (ID, quorlID, name, isPublic) VALUES (${lake}, ${lake}, 'Admin', 0)`,
  `INSERT INTO groupMembers (groupID, userID) VALUES (${lake}, ${eve})`,
]

interface Stranger {
  name: string
  headers: Record<string, string>
  /** What is hers in place of what the first sender had. */
  own: Fields
  isHers: (row: Row) => boolean
  /** The tables of which she may name any row. */
  known: string[]
  secrets: string[]
}

function enter(
  db: Database,
  userID: number,
  quorlID: number,
  rest: Pick<Stranger, 'name' | 'known' | 'secrets'>,
): Stranger {
  const sessionID = openSession(db, userID, { deviceID: '', appOS: '', webAppVersion: '' })
  const own = { quorlID, ticket: openUploads(db, userID, null), SI: fileToken(db, sessionID) }
  const keys = db.all<Row>(
    'SELECT hash FROM sessions WHERE userID = ?1 UNION SELECT ticket FROM uploadSessions WHERE userID = ?1',
    userID,
  )
  const marks = [userID, ...keys.map(({ hash }) => hash), ...(quorlID === lake ? [lake] : [])]
  return {
    ...rest,
    headers: { 'x-si': sessionID, 'x-xsrf-token': xsrfToken(sessionID) },
    own,
    isHers: row => Object.values(row).some(value => marks.includes(value as string)),
  }
}

/**
 * Sends each request as people who have no part in anything: Eve administers a hotel that nobody else knows, and Otto
 * is from outside. They must learn nothing, and change nothing that isn't theirs. The server is of no use afterwards.
 */
export async function sendAsStrangers(app: FastifyInstance, requests: SentRequest[]): Promise<string[]> {
  const { db, settings } = app
  const complaints = new Set<string>()
  db.transaction(() => markTexts(db))
  const files = join(settings.dataDir, 'files')
  for (const file of readdirSync(files)) writeFileSync(join(files, file), secretOfEntries)
  for (const statement of people) db.run(statement)
  const strangers = [
    enter(db, eve, lake, { name: 'One more hotel', known: common, secrets: [secretOfDirectory, secretOfEntries] }),
    enter(db, otto, 1, { name: 'Somebody from outside', known: directory, secrets: [secretOfEntries] }),
  ]
  app.readyAnswers.clear()
  const harmTo = rememberRows(db)

  async function trySending(request: SentRequest, { name, headers, secrets, isHers, known }: Stranger) {
    const { 'content-type': type } = request.headers
    const count = changesSoFar(app)
    const { body } = await send(app, { ...request, headers: { ...headers, ...(type && { 'content-type': type }) } })
    const told = secrets.map(secret => body.indexOf(secret)).find(at => at >= 0)
    const harm = [
      ...(told === undefined ? [] : [`learns ${body.slice(Math.max(0, told - 100), told + 20)}`]),
      ...(changesSoFar(app) === count ? [] : harmTo(isHers, known)),
    ]
    const { method, route, params, query } = request
    const sent = JSON.stringify({ params, query, body: request.body }).slice(0, 500)
    for (const one of harm) complaints.add(`${name} ${one}\n  by ${method} ${route} ${sent}`)
  }

  const different = new Map(
    requests.map(request => {
      const { method, route, params, query, body } = request
      return [JSON.stringify([method, route, params, query, body]), request]
    }),
  )
  for (const request of different.values()) {
    // A password, or the key in an address, opens the same to everybody. Only a file's address tells who asks.
    if (request.isPublic && !('SI' in request.query)) continue
    for (const stranger of strangers) {
      for (const one of [request, withFields(request, stranger.own)])
        await takenBack(app, () => trySending(one, stranger))
    }
  }
  return [...complaints]
}
