import type { Id } from '../../../api/common.ts'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { hasRight, isAdmin, isMainAdmin, requireRight } from '../../core/house/rights.ts'
import { namedQuorl, requireQuorl, sessionOf } from '../../core/house/access.ts'
import { refuseForm, Refusal } from '../../core/refusal.ts'
import { textsForRequest } from '../../core/texts.ts'

const rank = (db: Database, userID: number, quorlID: number): number =>
  isMainAdmin(db, userID, quorlID) ? 2 : isAdmin(db, userID, quorlID) ? 1 : 0

export const ranksBelow = (db: Database, userID: number, otherID: number, quorlID: number): boolean =>
  rank(db, userID, quorlID) < rank(db, otherID, quorlID)

/**
 * Whoever gives somebody a password, or the address to which the link for one goes, can sign in as her. So she must have
 * no more rights in any place.
 */
export function requireRankOf(request: FastifyRequest, userID: number) {
  const { db } = request.server
  const { userID: ownID } = sessionOf(request)
  const places = db.all<{ quorlID: number }>('SELECT quorlID FROM memberships WHERE userID = ?', userID)
  if (!places.some(({ quorlID }) => ranksBelow(db, ownID, userID, quorlID))) return
  const { t } = textsForRequest(request)
  throw refuseForm(
    t(
      'This person has more rights than you elsewhere. Only they can change their password and e-mail address.',
      'user',
    ),
  )
}

export const homeOf = (db: Database, userID: number) =>
  db.get<{ homequorlID: number }>('SELECT homequorlID FROM users WHERE ID = ?', userID)?.homequorlID

/** People change what is theirs; others need the right to do so in the person's home quorl. Gives the person's id. */
export function requireEditing(request: FastifyRequest, person: Id): number {
  const { db } = request.server
  const ownID = sessionOf(request).userID
  const userID = Number(person)
  if (userID === ownID) return userID
  const home = homeOf(db, userID)
  // The same answer for somebody unknown: it must not tell who exists.
  if (!home) throw new Refusal(403, 'You do not belong to this hotel')
  requireRight(request, home, 'profile', 'edit')
  if (ranksBelow(db, ownID, userID, home)) throw new Refusal(403, 'You are not allowed to do this.')
  return userID
}

/**
 * Whether the person only works here and has her home elsewhere, where the asker may not edit her: then the
 * administrators here can open her profile, but only her groups and locks in this quorl change.
 */
export function isGuestHere(request: FastifyRequest, person: Id): boolean {
  const { db } = request.server
  const ownID = sessionOf(request).userID
  const quorlID = namedQuorl(request)
  const home = homeOf(db, Number(person))
  const isGuest =
    Number(person) !== ownID &&
    home !== undefined &&
    home !== quorlID &&
    isMember(db, Number(person), quorlID) &&
    isAdmin(db, ownID, quorlID) &&
    !hasRight(db, ownID, home, 'profile', 'edit')
  if (isGuest) requireQuorl(request, quorlID)
  return isGuest
}

export const isMember = (db: Database, userID: number, quorlID: number): boolean =>
  !!db.get('SELECT 1 FROM memberships WHERE userID = ? AND quorlID = ?', userID, quorlID)
