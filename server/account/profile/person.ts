import type { UserAnswer } from '../../../api/account/account.ts'
import type { FastifyInstance } from 'fastify'
import { directoryQuorls } from '../../core/org/directory.ts'
import { readPerson } from '../../core/org/people.ts'
import { sessionOf } from '../../core/org/access.ts'

export function personRoutes(app: FastifyInstance) {
  app.get<{ Params: { userID: string } }>(
    '/user/:userID(^\\d{1,15}).json',
    { config: { staysOpen: true } },
    (request): UserAnswer => {
      const session = sessionOf(request)
      const { quorlIDs } = directoryQuorls(app.db, session)
      // An unknown user is no error: the app remembers the response, and doesn't ask again.
      return { success: true, user: readPerson(app.db, Number(request.params.userID), session.userID, quorlIDs) }
    },
  )
}
