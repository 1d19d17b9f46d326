import type { LoginAnswer, LogoutAnswer } from '../../api/session.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../core/access.ts'
import { record, text } from '../core/schemas.ts'
import { endSession, xsrfToken } from '../core/sessions.ts'
import { appVersions, sessionUser } from './sessionUser.ts'

export function session(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body?: { webAppVersion?: string } }>(
    '/user/sessionInfo.json',
    { config: { isPublic: true }, schema: { body: { ...record({}, { webAppVersion: text(20) }), nullable: true } } },
    ({ session, headers, body }): LoginAnswer => {
      if (!session) return { success: false, user: false }
      if (body?.webAppVersion) {
        db.run('UPDATE sessions SET webAppVersion = ? WHERE hash = ?', body.webAppVersion, session.hash)
      }
      return {
        success: true,
        user: sessionUser(db, session.userID),
        xsrf_token: xsrfToken(String(headers['x-si'])),
        appVersions,
      }
    },
  )

  app.get('/user/logout', { config: { changes: true } }, (request): LogoutAnswer => {
    endSession(db, sessionOf(request))
    return { success: true }
  })
}
