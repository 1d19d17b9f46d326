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
    /** Whether unauthenticated clients can use the route, too. */
    isPublic?: true
    /** Whether the route changes data, and so needs the session's XSRF token. Default: all methods except GET. */
    changes?: boolean
    /**
     * Set for routes about the session, the account or the directory. All other routes are rejected outside the hotel's
     * allowed networks, and until the user has completed the required steps.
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
    // If the user doesn't belong to the named hotel, the route itself throws.
    const { accessibleIDs, elsewhere } = visibleQuorls(app.db, request.session)
    if (elsewhere.includes(currentQuorl(request))) rejectNetwork(request.session, accessibleIDs)
  })
}

/** Returns the session of the request. Throws if the user isn't signed in. */
export function sessionOf({ session }: RequestContext): Session {
  if (!session) throw new HttpError(400, 'no user')
  return session
}

/**
 * Returns the required step that currently blocks all content for this user, such as accepting the terms. Undefined if
 * there is none.
 */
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

/**
 * Rejects a request from a network that the hotel doesn't allow. `globalLock` means that the user has no other hotel to
 * switch to.
 */
function rejectNetwork({ address }: Session, accessible: number[]): never {
  throw new HttpError(403, 'IP not allowed', { currentIP: address, globalLock: !accessible.length })
}

/**
 * Returns the hotel that the app names in the header "x-quorl", or else the user's home hotel. This doesn't check
 * access: use `requireCurrentQuorl()` or `requireQuorl()` for that.
 */
export function currentQuorl(request: FastifyRequest): number {
  const named = Number(request.headers['x-quorl'] ?? 0)
  return named === 0 ? sessionOf(request).homequorlID : named
}

/**
 * Returns the ID of the hotel if the user belongs to it, and may access it from this device and network. Throws
 * otherwise.
 */
export function requireQuorl(request: RequestContext, quorlID: number | string): number {
  const session = sessionOf(request)
  const { accessibleIDs, elsewhere } = visibleQuorls(request.server.db, session)
  if (elsewhere.includes(Number(quorlID))) rejectNetwork(session, accessibleIDs)
  if (!accessibleIDs.includes(Number(quorlID))) throw new HttpError(403, 'You don’t have access to this hotel')
  return Number(quorlID)
}

/** Returns the hotel that is open in the app. Throws if the user has no access to it. */
export const requireCurrentQuorl = (request: FastifyRequest): number => requireQuorl(request, currentQuorl(request))
