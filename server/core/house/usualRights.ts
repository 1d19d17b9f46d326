import type { Database } from '../data/database.ts'
import type { Action, Module } from './rights.ts'

export type Grants = { [module in Module]?: readonly Action[] } & Record<string, readonly Action[]>

/** Without a group, every member of the quorl gets them. */
export function grant(db: Database, quorlID: number, groupID: number | null, grants: Grants) {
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

/** What everybody in a new quorl may do: pass on what she sees, and keep her own things in order. */
export const ofEveryMember: Grants = {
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
