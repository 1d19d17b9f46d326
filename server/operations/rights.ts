import type { Flavour } from '../../api/operations/works/rooms.ts'
import type { Database } from '../core/data/database.ts'
import { isInternalSql, rightsTable } from '../core/org/rights.ts'

/** What a user may do with the works of one flavour in a quorl. */
export interface Reach {
  /** Their own works, and unassigned ones. */
  own: boolean
  /** Other users' works, too. */
  all: boolean
  /** Assign works, and change rooms and labels. */
  manage: boolean
  /** Change the settings, too. */
  administrate: boolean
  /** Internal user. External ones only see what is theirs. */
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
    isOfHouse: Boolean(db.get(`SELECT 1 WHERE ${isInternalSql('?2')}`, userID, quorlID)),
  }
}

export interface WorkRelation {
  reach: Reach
  isAssignee: boolean
  /** The user has the work before or after this one, can take the one after it, or had this one before. */
  isInvolved: boolean
  isUnassigned: boolean
}

export interface WorkRights {
  read: boolean
  /** Start and pause it. */
  set: boolean
  /** Finish and reopen it, and answer its checklists. */
  change: boolean
  /** Reassign it, and change its labels and the room's state. */
  manage: boolean
  /** Remove its assignee. */
  unassign: boolean
}

export function workRights({ reach, isAssignee, isInvolved, isUnassigned }: WorkRelation): WorkRights {
  const canTake = isAssignee || (isUnassigned && reach.isOfHouse)
  const canWork = reach.manage || (reach.own && canTake)
  return {
    read: reach.all || (reach.own && (canTake || isInvolved)),
    set: canWork,
    change: canWork,
    manage: reach.manage,
    unassign: !isUnassigned && (reach.manage || (reach.own && isAssignee)),
  }
}
