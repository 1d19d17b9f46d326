import type { Database } from '../core/data/database.ts'
import { duties, floorDuties, type Duty } from '../core/house/duties.ts'
import { grant } from '../core/house/usualRights.ts'
import { byName, takeNewNames, type Named } from './byName.ts'
import { sameName, type FileGroup } from './hotelFile.ts'
import { isNamed } from './isNamed.ts'
import type { GroupsOfDuties } from './usualLists.ts'

const colors: Record<Duty, string> = {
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

/** The groups that people are registered into: what they may do, and who of them looks after rooms. */
export function arrangeGroups(db: Database, quorlID: number, groups: FileGroup[], routines: Routines): GroupsOfDuties {
  const byDuty: GroupsOfDuties = {}
  const known = byName(db.all<Named>('SELECT ID, name FROM groups WHERE quorlID = ? AND isPublic != 0', quorlID))
  takeNewNames(known, groups)
  for (const { name, duty, work, credits } of groups) {
    const former = known.get(sameName(name))
    known.delete(sameName(name))
    const meta = JSON.stringify({ color: colors[duty], tagList: JSON.stringify([name]) })
    const group = { name, meta, isOpen: duty === 'management' ? 0 : 1 }
    const groupID = former?.ID ?? db.insert('groups', { quorlID, ...group })
    ;(byDuty[duty] ??= []).push(groupID)
    db.update('groups', groupID, group)
    db.run('DELETE FROM rights WHERE groupID = ?', groupID)
    grant(db, quorlID, groupID, duties[duty])
    if (work === 'inspect' && duty !== 'management') grant(db, quorlID, groupID, floorDuties)
    db.run('DELETE FROM routineGroups WHERE groupID = ?', groupID)
    if (work) db.insert('routineGroups', { routineID: routines[work], groupID, capacity: credits })
  }
  if (!groups.length) return byDuty
  // One that the file no longer has would go on inspecting, also with nobody in it.
  if (!groups.some(({ work }) => work === 'inspect'))
    db.run('DELETE FROM routineGroups WHERE routineID = ?', routines.inspect)
  // Who is in a group that the file no longer has stays there until somebody puts her into another one.
  for (const { ID } of known.values()) {
    if (!isNamed(db, 'groups', ID, ['rights', 'routineGroups'])) db.run('DELETE FROM groups WHERE ID = ?', ID)
  }
  return byDuty
}
