import type { Id } from '../../../api/common.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { hasRight, isAdmin, isMainAdmin, requireRight } from '../../core/org/rights.ts'
import { currentQuorl, requireQuorl, sessionOf } from '../../core/org/access.ts'
import { formError, HttpError } from '../../core/httpError.ts'
import { textsForRequest } from '../../core/texts.ts'

/** Returns 2 for main administrators, 1 for other administrators, and 0 for all others. */
function rank(db: Database, userID: number, quorlID: number): number {
  if (isMainAdmin(db, userID, quorlID)) return 2
  return isAdmin(db, userID, quorlID) ? 1 : 0
}

export const ranksBelow = (db: Database, userID: number, otherID: number, quorlID: number): boolean =>
  rank(db, userID, quorlID) < rank(db, otherID, quorlID)

/**
 * Throws if `userID` has more rights in any hotel than the requesting user, who could sign in as that user after
 * changing their password or e-mail address.
 */
export function requireEqualRank(request: FastifyRequest, userID: number) {
  const { db } = request.server
  const { userID: ownID } = sessionOf(request)
  const memberships = db.all<{ quorlID: number }>('SELECT quorlID FROM memberships WHERE userID = ?', userID)
  if (!memberships.some(({ quorlID }) => ranksBelow(db, ownID, userID, quorlID))) return
  const { t } = textsForRequest(request)
  throw formError(
    t(
      'This person has more rights than you in another hotel. Only they can change their password and e-mail address.',
      'user',
    ),
  )
}

export const homeOf = (db: Database, userID: number) =>
  db.get<{ homequorlID: number }>('SELECT homequorlID FROM users WHERE ID = ?', userID)?.homequorlID

/**
 * Returns the user's ID, or throws if the requesting user may not edit that profile. Everybody may edit their own. For
 * others, a right in their home hotel is needed.
 */
export function requireEditing(request: FastifyRequest, person: Id): number {
  const { db } = request.server
  const ownID = sessionOf(request).userID
  const userID = Number(person)
  if (userID === ownID) return userID
  const home = homeOf(db, userID)
  // The same error for an unknown user, so that it doesn't reveal who exists.
  if (!home) throw new HttpError(403, 'You don’t have access to this hotel')
  requireRight(request, home, 'profile', 'edit')
  if (ranksBelow(db, ownID, userID, home)) throw new HttpError(403, 'You don’t have permission to do this.')
  return userID
}

/**
 * Whether the user works in this hotel, but has another home hotel in which the requesting user may not edit profiles.
 * Administrators can open such a profile, but only change groups and locked areas in this hotel.
 */
export function isGuestHere(request: FastifyRequest, person: Id): boolean {
  const { db } = request.server
  const ownID = sessionOf(request).userID
  const userID = Number(person)
  const quorlID = currentQuorl(request)
  const homeID = homeOf(db, userID)
  if (userID === ownID || homeID === undefined || homeID === quorlID) return false
  if (!isMember(db, userID, quorlID) || !isAdmin(db, ownID, quorlID)) return false
  if (hasRight(db, ownID, homeID, 'profile', 'edit')) return false
  // Throws if this hotel is blocked for the requesting user, for instance outside of its network.
  requireQuorl(request, quorlID)
  return true
}

export const isMember = (db: Database, userID: number, quorlID: number): boolean =>
  !!db.get('SELECT 1 FROM memberships WHERE userID = ? AND quorlID = ?', userID, quorlID)
