import type { Flavour } from '../../api/operations/works/rooms.ts'
import type { Database } from '../core/data/database.ts'
import { isOfHouse, rightsTable } from '../core/house/rights.ts'

/** What a quorl lets somebody do with the works of one flavour. */
export interface Reach {
  /** Her own works, and those that nobody has. */
  own: boolean
  /** Those of others, too. */
  all: boolean
  /** Hand them out, and change rooms and labels. */
  manage: boolean
  /** Change the rules, too. */
  administrate: boolean
  /** Not from outside: such people see only what is theirs. */
  isOfHouse: boolean
}

export function reachIn(db: Database, userID: number, quorlID: number, flavour: Flavour): Reach {
  const granted = rightsTable(db, userID, [quorlID])[quorlID]?.[flavour] ?? {}
  const administrate = Boolean(granted.administrate)
  const manage = administrate || Boolean(granted.manage)
  const all = manage || Boolean(granted.readOther)
  return {
    own: all || Boolean(granted.read),
    all,
    manage,
    administrate,
    isOfHouse: Boolean(db.get(`SELECT 1 WHERE ${isOfHouse('?2')}`, userID, quorlID)),
  }
}

export interface Standing {
  reach: Reach
  isHers: boolean
  /** Has the work before or after this one, may take the one after it, or had this one before. */
  hasPart: boolean
  isFree: boolean
}

export interface WorkRights {
  read: boolean
  /** Start and pause it. */
  set: boolean
  /** Finish and reopen it, answer its checklists. */
  change: boolean
  /** Hand it to somebody else, change labels and the room's state. */
  manage: boolean
  /** Give it back. */
  unassign: boolean
}

export function workRights({ reach, isHers, hasPart, isFree }: Standing): WorkRights {
  const takes = isHers || (isFree && reach.isOfHouse)
  const works = reach.manage || (reach.own && takes)
  return {
    read: reach.all || (reach.own && (takes || hasPart)),
    set: works,
    change: works,
    manage: reach.manage,
    unassign: !isFree && (reach.manage || (reach.own && isHers)),
  }
}
