import type { FastifyInstance, FastifyRequest } from 'fastify'
import { visibleQuorls } from './directory.ts'
import { Refusal } from './refusal.ts'
import { findSession, xsrfToken, type Session } from './sessions.ts'

declare module 'fastify' {
  /** What a route says of itself under `config`. A route that says nothing needs a session. */
  interface FastifyContextConfig {
    /** Answers without a session too. */
    isPublic?: true
    /** Changes data, and so needs the session's XSRF token. Taken for granted except for GET. */
    changes?: boolean
  }
  interface FastifyRequest {
    session: Session | null
  }
}

export function checkAccess(app: FastifyInstance) {
  app.decorateRequest('session', null)
  app.addHook('onRequest', async request => {
    const sessionID = String(request.headers['x-si'] ?? '')
    request.session = sessionID ? findSession(app.db, sessionID) : null

    const { isPublic, changes = !['GET', 'HEAD'].includes(request.method) } = request.routeOptions.config
    if (isPublic || request.is404) return
    // The app recognises an ended session by these words.
    if (!request.session) throw new Refusal(400, 'no user')
    if (changes && request.headers['x-xsrf-token'] !== xsrfToken(sessionID)) {
      throw new Refusal(403, 'The XSRF token does not belong to this session')
    }
  })
}

/** Who asks. Only for routes that need a session. */
export function sessionOf(request: FastifyRequest): Session {
  if (!request.session) throw new Refusal(400, 'no user')
  return request.session
}

/** The quorl that the person works in: the one the app names, else her home. */
export function quorlOf(request: FastifyRequest): number {
  const session = sessionOf(request)
  const named = Number(request.headers['x-quorl'] ?? 0)
  const quorlID = named === 0 ? session.homequorlID : named
  if (!visibleQuorls(request.server.db, session).open.includes(quorlID)) {
    throw new Refusal(403, 'You do not belong to this quorl')
  }
  return quorlID
}
