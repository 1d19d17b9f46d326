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
import { defaultNames } from './ownWords.ts'
import { usualColor } from './takeLook.ts'

/**
 * Creates the first quorl and its administrator on an empty server without a demo, and returns a text that says how to
 * sign in. Later starts only add what is new in this version.
 */
export async function openFirstQuorl(db: Database, settings: Settings): Promise<string | undefined> {
  const isEmpty = !db.get('SELECT 1 FROM quorls')
  if (isEmpty && settings.demo !== 'none') return undefined
  const password = isEmpty && drawPassword()
  const hash = password && (await hashPassword(password))
  db.transaction(() => {
    if (hash) {
      const quorlID = createQuorl(db, usualName(settings))
      makeAdministrator(db, quorlID, addAdministrator(db, quorlID, hash))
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

/** The name of a hotel until its file sets one. */
export const usualName = ({ hotelName = 'My hotel' }: Settings) => hotelName

/** Creates a hotel without users, and returns its ID. */
export function createQuorl(db: Database, name: string): number {
  const now = unixNow()
  const timezone = machineTimezone()
  const mainColor = usualColor
  // They are translated later if the hotel file sets a language.
  const { everybody, ideas } = defaultNames(textsOf(''))
  const quorlID = db.insert('quorls', { name, language: '', mainColor, timezone, createTime: now, lastChange: now })
  for (const group of ['Admin', 'MainAdmin']) db.insert('groups', { quorlID, name: group, isPublic: 0 })
  // New users need a group.
  db.insert('groups', { quorlID, name: everybody })
  grant(db, quorlID, null, ofEveryMember)
  addHouseCalendar(db, { quorlID, name, color: `#${mainColor}` })
  // Every idea needs a category.
  addNode(db, { tree: 'ideaCategories', quorlID, parentID: null, name: ideas, createTime: now })
  return quorlID
}

function addAdministrator(db: Database, homequorlID: number, password: string): number {
  const now = unixNow()
  return db.insert('users', {
    login: 'admin',
    ...defaultNames(textsOf('')).administrator,
    password,
    passwordTime: now,
    isNew: 1,
    homequorlID,
    lastChange: now,
  })
}

export function makeAdministrator(db: Database, quorlID: number, userID: number) {
  db.insert('memberships', { quorlID, userID, acceptTime: null })
  db.run(
    'INSERT INTO groupMembers (groupID, userID) SELECT ID, ? FROM groups WHERE quorlID = ? AND isPublic = 0',
    userID,
    quorlID,
  )
}
