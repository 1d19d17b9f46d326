import type { RequiredStep } from '../../../api/account/session.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { requiredStep } from '../accounts/requiredSteps.ts'
import { findSession, xsrfToken, type Session } from '../accounts/sessions.ts'
import type { Database } from '../data/database.ts'
import { visibleQuorls } from './directory.ts'
import { unixNow } from '../time/time.ts'
import { Refusal } from '../refusal.ts'

/** A request, or the server itself when it does something in somebody's name. */
export type Asker = Pick<FastifyRequest, 'server' | 'session'>

declare module 'fastify' {
  /** What a route says of itself under `config`. A route that says nothing needs a session. */
  interface FastifyContextConfig {
    /** Answers without a session too. */
    isPublic?: true
    /** Changes data, and so needs the session's XSRF token. Taken for granted except for GET. */
    changes?: boolean
    /**
     * Belongs to the session, the account or the directory. All else is content: it is refused outside of the
     * networks that a quorl allows, and until the person has taken the steps that are required of her.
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
    // Nobody reads what was sent there.
    if (request.is404) throw new Refusal(404, 'Not Found')
    // The app recognises an ended session by these words.
    if (!request.session) throw new Refusal(400, 'no user')
    if (changes && request.headers['x-xsrf-token'] !== xsrfToken(sessionID)) {
      throw new Refusal(403, 'The XSRF token does not belong to this session')
    }
    if (staysOpen) return
    requireSteps(app.db, request.session)
    // Whoever names a quorl that is not hers learns so from the route.
    const { open, elsewhere } = visibleQuorls(app.db, request.session)
    if (elsewhere.includes(namedQuorl(request))) refuseNetwork(request.session, open)
  })
}

/** Who asks. Only for routes that need a session. */
export function sessionOf({ session }: Asker): Session {
  if (!session) throw new Refusal(400, 'no user')
  return session
}

/** The step without which this person sees no content any more. */
export function stepInTheWay(db: Database, userID: number): RequiredStep | undefined {
  const { info, skipEnd } = requiredStep(db, userID)
  return info === 'reconfirmPrivacy' && unixNow() < skipEnd ? undefined : info
}

function requireSteps(db: Database, { userID }: Session) {
  const info = stepInTheWay(db, userID)
  if (!info) return
  // The app reads from the reason which screen to open.
  const reason = info === 'reconfirmPrivacy' ? info : 'importantSettings required'
  throw new Refusal(401, 'We need something from you first', { reason })
}

/** `globalLock`: there is nowhere to go back to. */
function refuseNetwork({ address }: Session, open: number[]): never {
  throw new Refusal(403, 'IP not allowed', { currentIP: address, globalLock: !open.length })
}

/** The quorl that the app names, else the person's home. Nobody has checked yet whether it is hers. */
export function namedQuorl(request: FastifyRequest): number {
  const named = Number(request.headers['x-quorl'] ?? 0)
  return named === 0 ? sessionOf(request).homequorlID : named
}

/** Makes sure that the person belongs to this quorl, and may look into it with this device and from where she is. */
export function requireQuorl(asker: Asker, quorlID: number | string): number {
  const session = sessionOf(asker)
  const { open, elsewhere } = visibleQuorls(asker.server.db, session)
  if (elsewhere.includes(Number(quorlID))) refuseNetwork(session, open)
  if (!open.includes(Number(quorlID))) throw new Refusal(403, 'You do not belong to this hotel')
  return Number(quorlID)
}

/** The quorl that the person works in. */
export const quorlOf = (request: FastifyRequest): number => requireQuorl(request, namedQuorl(request))
