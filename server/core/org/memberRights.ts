import type { Database } from '../data/database.ts'
import type { Action, Module } from './rights.ts'

export type Grants = { [module in Module]?: readonly Action[] } & Record<string, readonly Action[]>

/** Grants permissions to a group, or to every member if `groupID` is null. */
export function grantAccess(db: Database, quorlID: number, groupID: number | null, grants: Grants) {
  for (const [module, actions] of Object.entries(grants)) {
    for (const action of actions) {
      db.run(
        'INSERT INTO rights (quorlID, groupID, module, action) VALUES (?, ?, ?, ?)',
        quorlID,
        groupID,
        module,
        action,
      )
    }
  }
}

/** Default permissions of every member: report what they see, and manage their own entries. */
export const memberRights: Grants = {
  calendar: ['createSelf'],
  guest: ['createSelf', 'createOther'],
  handover: ['write', 'private'],
  housekeeping: ['read'],
  idea: ['write'],
  minibar: ['read'],
  moment: ['read', 'write'],
  profile: ['editSelf'],
  repair: ['createSelf', 'createOther'],
  task: ['public'],
  tasks: ['createSelf', 'createOther'],
}
