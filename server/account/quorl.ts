import type { Answer } from '../../api/common.ts'
import type { QuorlGlobalsAnswer, QuorlGlobalsRecord } from '../../api/org/directory.ts'
import type { FastifyInstance } from 'fastify'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { omitNulls } from '../core/data/database.ts'
import { sessionOf } from '../core/org/access.ts'
import { tagHostOf } from '../core/requests/address.ts'

interface Row extends QuorlGlobalsRecord {
  globals: string
}

export function quorlRoutes(app: FastifyInstance) {
  const smartTagHost = tagHostOf(app)
  // The login page needs this before anybody is signed in. Its `x-quorl` header contains the ID of the last user's
  // hotel.
  app.get('/quorl/current.json', { config: { isPublic: true } }, (request): QuorlGlobalsAnswer | Answer => {
    const row = app.db.get<Row>(
      `SELECT ID, name, logo AS image, lastChange, language, mainColor AS color, globals
       FROM quorls ORDER BY domain IS ? DESC, ID IS ? DESC, ID LIMIT 1`,
      request.hostname,
      request.session?.homequorlID ?? Number(request.headers['x-quorl'] ?? 0),
    )
    if (!row) return { success: false, error: 'There is no hotel yet.' }
    const { globals, ...record } = omitNulls(row)
    const sendsMails = !!app.settings.smtpUrl
    return { success: true, quorl: { ...record, ...JSON.parse(globals), smartTagHost, sendsMails } }
  })

  // The operator can put a style sheet for the users of a home hotel into the data folder.
  app.get('/quorl/remote_style', { config: { staysOpen: true } }, async (request, reply) => {
    const file = join(app.settings.dataDir, 'css', `quorl.${sessionOf(request).homequorlID}.css`)
    return reply.type('text/css; charset=utf-8').send(await readFile(file, 'utf8').catch(() => ''))
  })
}
