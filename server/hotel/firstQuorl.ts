import type { Database } from '../core/data/database.ts'
import { drawPassword } from '../core/accounts/drawPassword.ts'
import { hashPassword } from '../core/accounts/passwords.ts'
import { textsOf } from '../core/texts.ts'
import { unixNow } from '../core/time/time.ts'
import { machineTimezone } from '../core/time/timezones.ts'
import { addNode } from '../core/house/trees.ts'
import { grant, ofEveryMember } from '../core/house/usualRights.ts'
import { addHouseCalendar } from '../tasks/calendar/calendars.ts'
import type { Settings } from '../settings.ts'
import { equip } from './equip.ts'
import { firstWords } from './ownWords.ts'
import { usualColor } from './takeLook.ts'

/**
 * Gives an empty hotel server without a demo its quorl and its administrator, and tells in words how to sign in. Each
 * later start brings what a newer version has.
 */
export async function openFirstQuorl(db: Database, settings: Settings): Promise<string | undefined> {
  const isEmpty = !db.get('SELECT 1 FROM quorls')
  if (isEmpty && settings.demo !== 'none') return undefined
  const password = isEmpty && drawPassword()
  const hash = password && (await hashPassword(password))
  db.transaction(() => {
    if (hash) {
      const quorlID = openQuorl(db, usualName(settings))
      administrate(db, quorlID, addAdministrator(db, quorlID, hash))
    }
    equip(db, settings)
  })
  if (!hash) return undefined
  return [
    'Sign in as  admin',
    `Password    ${password}`,
    'It is shown only now. Register your people under "Members", and a second administrator among them.',
  ].join('\n')
}

/** What a hotel is called until its file says it. */
export const usualName = ({ hotelName = 'My hotel' }: Settings) => hotelName

/** A hotel in which nobody works yet. */
export function openQuorl(db: Database, name: string): number {
  const now = unixNow()
  const timezone = machineTimezone()
  const mainColor = usualColor
  // Its file may translate them.
  const { everybody, ideas } = firstWords(textsOf(''))
  const quorlID = db.insert('quorls', { name, language: '', mainColor, timezone, createTime: now, lastChange: now })
  for (const group of ['Admin', 'MainAdmin']) db.insert('groups', { quorlID, name: group, isPublic: 0 })
  // People are registered into a group.
  db.insert('groups', { quorlID, name: everybody })
  grant(db, quorlID, null, ofEveryMember)
  addHouseCalendar(db, { quorlID, name, color: `#${mainColor}` })
  // No idea is without one.
  addNode(db, { tree: 'ideaCategories', quorlID, parentID: null, name: ideas, createTime: now })
  return quorlID
}

function addAdministrator(db: Database, homequorlID: number, password: string): number {
  const now = unixNow()
  return db.insert('users', {
    login: 'admin',
    ...firstWords(textsOf('')).administrator,
    password,
    passwordTime: now,
    isNew: 1,
    homequorlID,
    lastChange: now,
  })
}

export function administrate(db: Database, quorlID: number, userID: number) {
  db.insert('memberships', { quorlID, userID, acceptTime: null })
  db.run(
    'INSERT INTO groupMembers (groupID, userID) SELECT ID, ? FROM groups WHERE quorlID = ? AND isPublic = 0',
    userID,
    quorlID,
  )
}
