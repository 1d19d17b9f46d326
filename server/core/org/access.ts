import type { RequiredStep } from '../../../api/account/session.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { requiredStep } from '../accounts/requiredSteps.ts'
import { findSession, xsrfToken, type Session } from '../accounts/sessions.ts'
import type { Database } from '../data/database.ts'
import { visibleQuorls } from './directory.ts'
import { unixNow } from '../time/time.ts'
import { HttpError } from '../httpError.ts'

/** A request, or the server acting on behalf of a user. */
export type RequestContext = Pick<FastifyRequest, 'server' | 'session'>

declare module 'fastify' {
  /** Access settings of a route, under `config`. By default a route needs a session. */
  interface FastifyContextConfig {
    /** Also open to unauthenticated clients. */
    isPublic?: true
    /** Whether the route changes data, and so needs the session's XSRF token. Default: all methods except GET. */
    changes?: boolean
    /**
     * For routes about the session, the account or the directory. All other routes are content: rejected outside a
     * quorl's allowed networks, and until the user has completed the required steps.
     */
    staysOpen?: boolean
  }
  interface FastifyRequest {
    session: Session | null
  }
}

export function checkAccess(app: FastifyInstance) {
  app.decorateRequest('session', null)
  app.addHook('onRequest', async request => {
    const sessionID = String(request.headers['x-si'] ?? '')
    request.session = sessionID ? findSession(app.db, sessionID, request.ip) : null

    const { isPublic, staysOpen, changes = !['GET', 'HEAD'].includes(request.method) } = request.routeOptions.config
    if (isPublic) return
    // There is no such route, so reject the request before its body is read.
    if (request.is404) throw new HttpError(404, 'Not Found')
    // The app detects an ended session by this text.
    if (!request.session) throw new HttpError(400, 'no user')
    if (changes && request.headers['x-xsrf-token'] !== xsrfToken(sessionID)) {
      throw new HttpError(403, 'The XSRF token does not belong to this session')
    }
    if (staysOpen) return
    requireCompletedSteps(app.db, request.session)
    // If the user doesn't belong to the named quorl, the route itself throws.
    const { open, elsewhere } = visibleQuorls(app.db, request.session)
    if (elsewhere.includes(namedQuorl(request))) rejectNetwork(request.session, open)
  })
}

/** The request's session. Only for routes that need one. */
export function sessionOf({ session }: RequestContext): Session {
  if (!session) throw new HttpError(400, 'no user')
  return session
}

/** The required step that currently blocks all content for this user, if any. */
export function blockingStep(db: Database, userID: number): RequiredStep | undefined {
  const { info, skipEnd } = requiredStep(db, userID)
  return info === 'reconfirmPrivacy' && unixNow() < skipEnd ? undefined : info
}

function requireCompletedSteps(db: Database, { userID }: Session) {
  const info = blockingStep(db, userID)
  if (!info) return
  // The app chooses the screen to open by this reason.
  const reason = info === 'reconfirmPrivacy' ? info : 'importantSettings required'
  throw new HttpError(401, 'We need something from you first', { reason })
}

/** `globalLock`: the user has no other quorl to switch to. */
function rejectNetwork({ address }: Session, accessible: number[]): never {
  throw new HttpError(403, 'IP not allowed', { currentIP: address, globalLock: !accessible.length })
}

/** The quorl that the app names in a header, else the user's home. Unchecked: use `quorlOf()` or `requireQuorl()`. */
export function namedQuorl(request: FastifyRequest): number {
  const named = Number(request.headers['x-quorl'] ?? 0)
  return named === 0 ? sessionOf(request).homequorlID : named
}

/** Returns the ID if the user belongs to this quorl and may access it from this device and network, else throws. */
export function requireQuorl(asker: RequestContext, quorlID: number | string): number {
  const session = sessionOf(asker)
  const { open, elsewhere } = visibleQuorls(asker.server.db, session)
  if (elsewhere.includes(Number(quorlID))) rejectNetwork(session, open)
  if (!open.includes(Number(quorlID))) throw new HttpError(403, 'You do not belong to this hotel')
  return Number(quorlID)
}

/** The quorl that the user currently works in, checked. */
export const quorlOf = (request: FastifyRequest): number => requireQuorl(request, namedQuorl(request))
