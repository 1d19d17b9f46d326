import type { LoginAnswer, LogoutAnswer } from '../../../api/account/session.ts'
import type { FastifyInstance } from 'fastify'
import { fileToken } from '../../core/accounts/fileTokens.ts'
import { expirePassword } from '../../core/accounts/passwordPolicy.ts'
import { requiredStep } from '../../core/accounts/requiredSteps.ts'
import { endSession, xsrfToken } from '../../core/accounts/sessions.ts'
import { sessionOf } from '../../core/org/access.ts'
import { objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { appVersions, sessionUser } from './sessionUser.ts'

export function sessionRoutes(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body?: { webAppVersion?: string } }>(
    '/user/sessionInfo.json',
    {
      config: { isPublic: true },
      schema: { body: { ...objectSchema({}, { webAppVersion: stringSchema(20) }), nullable: true } },
    },
    ({ session, headers, body }): LoginAnswer => {
      if (!session) return { success: false, user: false }
      expirePassword(db, session.userID)
      if (body?.webAppVersion) {
        const { webAppVersion } = body
        db.tryToWrite(() => db.run('UPDATE sessions SET webAppVersion = ? WHERE hash = ?', webAppVersion, session.hash))
      }
      const sessionID = String(headers['x-si'])
      return {
        success: true,
        user: { ...sessionUser(db, session.userID), fileToken: fileToken(db, sessionID) },
        xsrf_token: xsrfToken(sessionID),
        appVersions,
        info: requiredStep(db, session.userID).info,
      }
    },
  )

  app.get<{ Querystring: { newPin?: string } }>(
    '/user/logout',
    { config: { staysOpen: true, changes: true } },
    (request): LogoutAnswer => {
      const session = sessionOf(request)
      // A user who has forgotten the PIN signs in with the password, and then has to set a new one.
      if (request.query.newPin === 'true') {
        db.run('UPDATE users SET pin = NULL, needsPin = 1 WHERE ID = ?', session.userID)
      }
      endSession(db, session)
      return { success: true }
    },
  )
}
