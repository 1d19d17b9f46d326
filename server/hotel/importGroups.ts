import type { Database } from '../core/data/database.ts'
import { departmentRights, supervisorRights, type DepartmentKey } from '../core/org/departmentRights.ts'
import { grantAccess } from '../core/org/memberRights.ts'
import { byName, applyNewNames, type Named } from './renamedRows.ts'
import { sameName, type FileGroup } from './hotelFile.ts'
import { isReferenced } from './isReferenced.ts'
import type { GroupsByDuty } from './defaultLists.ts'

const colors: Record<DepartmentKey, string> = {
  management: '4b3f8f',
  frontOffice: '1f5fa8',
  rooms: '0b6b62',
  food: '8a4b08',
  technics: '5a6675',
  outside: '7b8794',
  office: '8f2d56',
}

export interface Routines {
  clean: number
  inspect: number
}

/**
 * Creates and updates the groups in the hotel file, with their permissions and their work in rooms. Returns the group
 * IDs by duty.
 */
export function importGroups(db: Database, quorlID: number, groups: FileGroup[], routines: Routines): GroupsByDuty {
  const groupsByDuty: GroupsByDuty = {}
  const existingGroups = byName(
    db.all<Named>('SELECT ID, name FROM groups WHERE quorlID = ? AND isPublic != 0', quorlID),
  )
  applyNewNames(existingGroups, groups)
  for (const { name, duty, work, credits } of groups) {
    const existing = existingGroups.get(sameName(name))
    existingGroups.delete(sameName(name))
    const meta = JSON.stringify({ color: colors[duty], tagList: JSON.stringify([name]) })
    const group = { name, meta, isOpen: duty === 'management' ? 0 : 1 }
    const groupID = existing?.ID ?? db.insert('groups', { quorlID, ...group })
    ;(groupsByDuty[duty] ??= []).push(groupID)
    db.update('groups', groupID, group)
    db.run('DELETE FROM rights WHERE groupID = ?', groupID)
    grantAccess(db, quorlID, groupID, departmentRights[duty])
    if (work === 'inspect' && duty !== 'management') grantAccess(db, quorlID, groupID, supervisorRights)
    db.run('DELETE FROM routineGroups WHERE groupID = ?', groupID)
    if (work) db.insert('routineGroups', { routineID: routines[work], groupID, capacity: credits })
  }
  if (!groups.length) return groupsByDuty
  // If the file has no group for inspections, remove the previous one. Otherwise, it would stay responsible for them,
  // even without members.
  if (!groups.some(({ work }) => work === 'inspect'))
    db.run('DELETE FROM routineGroups WHERE routineID = ?', routines.inspect)
  // Groups that are no longer in the file stay as long as something refers to them, such as a member.
  for (const { ID } of existingGroups.values()) {
    if (!isReferenced(db, 'groups', ID, ['rights', 'routineGroups'])) db.run('DELETE FROM groups WHERE ID = ?', ID)
  }
  return groupsByDuty
}
