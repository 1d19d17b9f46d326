import type { FastifyInstance } from 'fastify'
import { fileTypeFromBuffer } from 'file-type'
import { fileSession } from '../../core/accounts/fileTokens.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { HttpError } from '../../core/httpError.ts'
import { fetchPublicUrl } from '../../core/sending/outboundHttp.ts'
import { secondsPerDay } from '../../core/time/time.ts'

const maxBytes = 10_000_000
const formats = ['image/jpeg', 'image/png', 'image/gif', 'image/webp']

/** Whether one of the user's hotels allows pictures from unencrypted pages in texts. */
const allowsPictures = (db: Database, session: Session) =>
  !!db.get(
    `SELECT 1 FROM quorls WHERE ID IN (SELECT value FROM json_each(?)) AND options ->> 'hasHTTPImageFeature'`,
    JSON.stringify(visibleQuorls(db, session).accessibleIDs),
  )

/**
 * Fetches pictures from unencrypted pages, which browsers don't load into the app, for hotels that allow them in texts.
 */
export function proxyRoutes(app: FastifyInstance) {
  app.get('/proxy.php', { config: { isPublic: true } }, async (request, reply) => {
    // The address of the picture comes last and isn't encoded, so it may have a query of its own.
    const [, token = '', address = ''] = /\?SI=(\w*)&q=(.*)$/.exec(request.url) ?? []
    const session = request.session ?? fileSession(app.db, token, request.ip)
    if (!session || !allowsPictures(app.db, session)) {
      throw new HttpError(403, 'Pictures from other websites aren’t loaded here')
    }

    const picture = await fetchPublicUrl(address, maxBytes).catch(() => undefined)
    const format = picture && (await fileTypeFromBuffer(picture))?.mime
    if (!format || !formats.includes(format)) throw new HttpError(404, 'This no longer exists.')
    return reply.type(format).header('cache-control', `private, max-age=${secondsPerDay}`).send(picture)
  })
}
