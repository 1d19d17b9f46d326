import type { Database } from '../core/data/database.ts'
import { generatePassphrase } from '../core/accounts/generatePassphrase.ts'
import { hashPassword } from '../core/accounts/passwords.ts'
import { textsOf } from '../core/texts.ts'
import { unixNow } from '../core/time/time.ts'
import { machineTimezone } from '../core/time/timezones.ts'
import { addNode } from '../core/org/trees.ts'
import { grantAccess, memberRights } from '../core/org/memberRights.ts'
import { createSharedCalendar } from '../tasks/calendar/calendars.ts'
import type { Settings } from '../settings.ts'
import { provisionQuorls } from './provisionQuorls.ts'
import { defaultNames } from './defaultNames.ts'
import { defaultBrandColor } from './branding.ts'

/**
 * Creates the first hotel and its administrator on an empty server without a demo, and returns a text that says how to
 * sign in. Later starts only add what is new in this version.
 */
export async function createFirstQuorl(db: Database, settings: Settings): Promise<string | undefined> {
  const isEmpty = !db.get('SELECT 1 FROM quorls')
  if (!isEmpty) {
    db.transaction(() => provisionQuorls(db, settings))
    return undefined
  }
  if (settings.demo !== 'none') return undefined

  const password = generatePassphrase()
  const passwordHash = await hashPassword(password)
  db.transaction(() => {
    const quorlID = createQuorl(db, defaultHotelName(settings))
    const userID = addAdministrator(db, quorlID, passwordHash)
    makeAdministrator(db, quorlID, userID)
    provisionQuorls(db, settings)
  })
  return [
    'Sign in as  admin',
    `Password    ${password}`,
    'It is shown only now. Register your people under "Members", and a second administrator among them.',
  ].join('\n')
}

/** The name of a hotel until its file sets one. */
export const defaultHotelName = ({ hotelName = 'My hotel' }: Settings) => hotelName

/** Creates a hotel without users, and returns its ID. */
export function createQuorl(db: Database, name: string): number {
  const now = unixNow()
  const timezone = machineTimezone()
  const mainColor = defaultBrandColor
  // Names of the first group and of the category for ideas. They are translated later if the hotel file sets a
  // language.
  const { everybody, ideas } = defaultNames(textsOf(''))
  const quorlID = db.insert('quorls', { name, language: '', mainColor, timezone, createTime: now, lastChange: now })
  for (const group of ['Admin', 'MainAdmin']) db.insert('groups', { quorlID, name: group, isPublic: 0 })
  // New users need a group.
  db.insert('groups', { quorlID, name: everybody })
  grantAccess(db, quorlID, null, memberRights)
  createSharedCalendar(db, { quorlID, name, color: `#${mainColor}` })
  // Every idea needs a category.
  addNode(db, { tree: 'ideaCategories', quorlID, parentID: null, name: ideas, createTime: now })
  return quorlID
}

function addAdministrator(db: Database, homequorlID: number, passwordHash: string): number {
  const now = unixNow()
  return db.insert('users', {
    login: 'admin',
    ...defaultNames(textsOf('')).administrator,
    password: passwordHash,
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
