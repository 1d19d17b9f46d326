import type { Flavour } from '../../api/operations/works/rooms.ts'
import type { Database } from '../core/data/database.ts'
import { isInternalSql, rightsTable } from '../core/org/rights.ts'

/** The user's rights on all works of one flavour (housekeeping or maintenance) in a hotel. */
export interface WorkAccess {
  /** See their own works, and unassigned ones. */
  readOwn: boolean
  /** See the works of other users, too. */
  readAll: boolean
  /** Assign works, and change rooms and labels. */
  manage: boolean
  /** Change the settings, too. */
  administrate: boolean
  /** Whether the user is internal. External users only see their own work. */
  isInternal: boolean
}

/** Returns what a user may do with the works of a hotel. A higher right includes the lower ones. */
export function workAccessIn(db: Database, userID: number, quorlID: number, flavour: Flavour): WorkAccess {
  const granted = rightsTable(db, userID, [quorlID])[quorlID]?.[flavour] ?? {}
  const administrate = Boolean(granted.administrate)
  const manage = administrate || Boolean(granted.manage)
  const readAll = manage || Boolean(granted.readOther)
  return {
    readOwn: readAll || Boolean(granted.read),
    readAll,
    manage,
    administrate,
    isInternal: Boolean(db.get(`SELECT 1 WHERE ${isInternalSql('?2')}`, userID, quorlID)),
  }
}

export interface WorkRelation {
  access: WorkAccess
  isAssignee: boolean
  /**
   * Whether the user has the work before or after this one in the same room, can take the one after it, or had this one
   * before.
   */
  isInvolved: boolean
  isUnassigned: boolean
}

export interface WorkRights {
  read: boolean
  /** Start and pause the work. */
  set: boolean
  /** Finish and reopen the work, and answer its checklists. */
  change: boolean
  /** Reassign the work, and change its labels and the status of the room. */
  manage: boolean
  /** Remove the assignee of the work. */
  unassign: boolean
}

/** Returns what a user may do with a work. */
export function workRights({ access, isAssignee, isInvolved, isUnassigned }: WorkRelation): WorkRights {
  const { readOwn, readAll, manage, isInternal } = access
  // Internal users can take unassigned works.
  const isAvailable = isAssignee || (isUnassigned && isInternal)
  const canWork = manage || (readOwn && isAvailable)
  return {
    read: readAll || (readOwn && (isAvailable || isInvolved)),
    set: canWork,
    change: canWork,
    manage,
    unassign: !isUnassigned && (manage || (readOwn && isAssignee)),
  }
}
