import type { RightInfo } from '../../api/rights.ts'
import type { FastifyInstance } from 'fastify'
import { directoryQuorls } from '../core/org/directory.ts'
import { rightsTable } from '../core/org/rights.ts'
import { sessionOf } from '../core/org/access.ts'

export function rightInfoRoutes(app: FastifyInstance) {
  app.get('/user/rightInfo.json', { config: { staysOpen: true } }, (request, reply) => {
    const session = sessionOf(request)
    const { quorlIDs } = directoryQuorls(app.db, session)
    const build = (): RightInfo => ({ success: true, rights: rightsTable(app.db, session.userID, quorlIDs) })
    return app.responseCache.send(request, reply, `rights ${session.userID} ${quorlIDs.join()}`, build)
  })
}
