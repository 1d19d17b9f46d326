import type { Id } from '../../../api/common.ts'
import type { Flavour } from '../../../api/operations/works/rooms.ts'
import type { Database } from '../../core/data/database.ts'
import { requireQuorl, sessionOf, type Asker } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { holderAt } from './giveWork.ts'
import { reachIn, workRights, type Reach, type WorkRights } from '../rights.ts'
import { findWork, type WorkRow } from './rows.ts'

export function rightsOn(db: Database, work: WorkRow, userID: number): WorkRights {
  const reach = reachIn(db, userID, work.quorlID, work.flavour)
  // Whoever stands in a room that has just been given to somebody else still sees what becomes of it. An inspection that
  // nobody has is for everybody in the house, and so is what there is to inspect.
  const part = db.get(
    `SELECT 1 FROM works WHERE userID = ?1 AND (ID = ?2 OR previousID = ?3)
     UNION ALL SELECT 1 FROM works WHERE previousID = ?3 AND userID IS NULL AND status != 'waiting' AND ?4
     UNION ALL SELECT 1 FROM workAssignments WHERE workID = ?3 AND userID = ?1`,
    userID,
    work.previousID,
    work.ID,
    reach.isOfHouse ? 1 : 0,
  )
  return workRights({
    reach,
    isHers: work.userID === userID,
    hasPart: Boolean(part),
    isFree: !work.userID,
  })
}

/** The work, if this person may do this with it. Whoever may not even read it isn't told whether it exists. */
export function openWork(asker: Asker, ID: Id, may: keyof WorkRights = 'read'): WorkRow {
  const { db } = asker.server
  const work = findWork(db, Number(ID))
  const rights = work && rightsOn(db, work, sessionOf(asker).userID)
  if (!rights?.read) throw new Refusal(403, 'Read accesss denied')
  requireQuorl(asker, work!.quorlID)
  if (!rights[may]) throw new Refusal(403, 'You are not allowed to do this.')
  return work!
}

/**
 * What somebody wants to look at, begin or take. A moment ago, in her list, it may still have been free. Where it was at the
 * `time` of her tap, whoever has got it since may not have been there.
 */
export function openWanted(asker: Asker, ID: Id, time = unixNow()): WorkRow {
  const { db } = asker.server
  const { userID } = sessionOf(asker)
  const work = findWork(db, Number(ID))
  if (work?.userID && !rightsOn(db, work, userID).read) {
    const { own, isOfHouse } = reachIn(db, userID, work.quorlID, work.flavour)
    if (own && isOfHouse) {
      if (holderAt(db, work.ID, time)) throw new Refusal(409, 'Somebody else has taken this already')
      requireQuorl(asker, work.quorlID)
      return work
    }
  }
  return openWork(asker, ID)
}

/** Works or rooms that a request names. */
export const oneOrMore = { anyOf: [...id.anyOf, { type: 'array', items: id, minItems: 1, maxItems: 5000 }] }

/** Whether a request is about rooms or machines; many leave it out for rooms. */
export const flavour = { enum: ['housekeeping', 'ppm', null] }

/** The quorl, if this person has anything to do with its works. */
export function requireWorks(asker: Asker, quorlID: Id, flavour: Flavour, may: keyof Reach = 'own'): number {
  const place = requireQuorl(asker, quorlID)
  if (!reachIn(asker.server.db, sessionOf(asker).userID, place, flavour)[may]) {
    throw new Refusal(403, 'You are not allowed to do this.')
  }
  return place
}

/** The quorl, and what of its works this person sees as a whole: the cleaning, the maintenance, or both. */
export function requireOverview(asker: Asker, quorlID: Id): { quorlID: number; flavours: Flavour[] } {
  const place = requireQuorl(asker, quorlID)
  const { userID } = sessionOf(asker)
  const flavours = (['housekeeping', 'ppm'] as const).filter(one => reachIn(asker.server.db, userID, place, one).all)
  if (!flavours.length) throw new Refusal(403, 'You are not allowed to do this.')
  return { quorlID: place, flavours }
}
