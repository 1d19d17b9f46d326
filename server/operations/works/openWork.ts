import type { Id } from '../../../api/common.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { Database } from '../../core/data/database.ts'
import { requireQuorl, sessionOf, type RequestContext } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { assigneeAt } from './assignWork.ts'
import { workAccessIn, workRights, type WorkAccess, type WorkRights } from '../rights.ts'
import { findWork, type WorkRow } from './rows.ts'

export function workRightsOn(db: Database, work: WorkRow, userID: number): WorkRights {
  const access = workAccessIn(db, userID, work.quorlID, work.flavour)
  // Users who no longer have a room, because it was just reassigned, may still see what happens there. An unassigned
  // inspection is open to all internal users, and so is the cleaning before it.
  const involvement = db.get(
    `SELECT 1 FROM works WHERE userID = ?1 AND (ID = ?2 OR previousID = ?3)
     UNION ALL SELECT 1 FROM works WHERE previousID = ?3 AND userID IS NULL AND status != 'waiting' AND ?4
     UNION ALL SELECT 1 FROM workAssignments WHERE workID = ?3 AND userID = ?1`,
    userID,
    work.previousID,
    work.ID,
    access.isInternal ? 1 : 0,
  )
  return workRights({
    access,
    isAssignee: work.userID === userID,
    isInvolved: involvement !== undefined,
    isUnassigned: !work.userID,
  })
}

/**
 * Returns the work, or throws if the user lacks this permission. If they may not even read it, the error doesn't reveal
 * whether it exists.
 */
export function openWork(request: RequestContext, ID: Id, may: keyof WorkRights = 'read'): WorkRow {
  const { db } = request.server
  const work = findWork(db, Number(ID))
  const rights = work && workRightsOn(db, work, sessionOf(request).userID)
  if (!rights?.read) throw new HttpError(403, 'Read accesss denied')
  requireQuorl(request, work!.quorlID)
  if (!rights[may]) throw new HttpError(403, 'You don’t have permission to do this.')
  return work!
}

/**
 * Like `openWork()`, for a work that the user wants to open, start or accept, and that their list may still show as
 * unassigned. If it was unassigned at the `time` of the tap, the user gets it, since the new assignee may not be in the
 * room yet.
 */
export function openAvailableWork(request: RequestContext, ID: Id, time = unixNow()): WorkRow {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const work = findWork(db, Number(ID))
  const isReadable = !work?.userID || workRightsOn(db, work, userID).read
  if (isReadable) return openWork(request, ID)

  // Only users who may take unassigned works had this one in their list.
  const { readOwn, isInternal } = workAccessIn(db, userID, work.quorlID, work.flavour)
  if (!readOwn || !isInternal) return openWork(request, ID)
  if (assigneeAt(db, work.ID, time)) throw new HttpError(409, 'Somebody else has taken this already')
  requireQuorl(request, work.quorlID)
  return work
}

/** JSON schema for one or several IDs of works or rooms. */
export const idsSchema = { anyOf: [...idSchema.anyOf, { type: 'array', items: idSchema, minItems: 1, maxItems: 5000 }] }

/** Schema for the kind of work: in rooms, or on machines. Many requests leave it out for rooms. */
export const flavourSchema = { enum: ['housekeeping', 'ppm', null] }

/**
 * Returns the hotel's ID, or throws if the user has no access to its works of this flavour (housekeeping or
 * maintenance).
 */
export function requireWorkAccess(
  request: RequestContext,
  quorlID: Id,
  flavour: Flavour,
  may: keyof WorkAccess = 'readOwn',
): number {
  const allowedQuorlID = requireQuorl(request, quorlID)
  if (!workAccessIn(request.server.db, sessionOf(request).userID, allowedQuorlID, flavour)[may]) {
    throw new HttpError(403, 'You don’t have permission to do this.')
  }
  return allowedQuorlID
}

/**
 * Returns the hotel's ID, and the flavours (housekeeping or maintenance) of which the user may see all works. Throws if
 * there is none.
 */
export function requireOverviewAccess(request: RequestContext, quorlID: Id): { quorlID: number; flavours: Flavour[] } {
  const allowedQuorlID = requireQuorl(request, quorlID)
  const { userID } = sessionOf(request)
  const flavours = (['housekeeping', 'ppm'] as const).filter(
    candidate => workAccessIn(request.server.db, userID, allowedQuorlID, candidate).readAll,
  )
  if (!flavours.length) throw new HttpError(403, 'You don’t have permission to do this.')
  return { quorlID: allowedQuorlID, flavours }
}
