import type { Database } from '../core/data/database.ts'
import { drawPassword } from '../core/accounts/drawPassword.ts'
import { hashPassword } from '../core/accounts/passwords.ts'
import { unixNow } from '../core/time/time.ts'
import { addNode } from '../core/house/trees.ts'
import { grant, ofEveryMember } from '../core/house/usualRights.ts'
import { addHouseCalendar } from '../tasks/calendar/calendars.ts'
import type { Settings } from '../settings.ts'
import { equip } from './equip.ts'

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
    if (hash) fill(db, settings.hotelName ?? 'My hotel', hash)
    equip(db, settings)
  })
  if (!hash) return undefined
  return [
    'Sign in as  admin',
    `Password    ${password}`,
    'It is shown only now. Register your people under "Members".',
  ].join('\n')
}

function fill(db: Database, name: string, passwordHash: string) {
  const now = unixNow()
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  db.run(
    `INSERT INTO quorls (ID, name, language, mainColor, timezone, createTime, lastChange)
     VALUES (1, ?, '', '0b6b62', ?, ?, ?)`,
    name,
    timeZone,
    now,
    now,
  )
  db.run(
    `INSERT INTO users (ID, login, name, givenName, surName, password, passwordTime, isNew, homequorlID, lastChange)
     VALUES (1, 'admin', 'Hotel administrator', 'Hotel', 'administrator', ?, ?, 1, 1, ?)`,
    passwordHash,
    now,
    now,
  )
  db.run('INSERT INTO memberships (quorlID, userID, acceptTime) VALUES (1, 1, NULL)')
  for (const [at, group] of ['Admin', 'MainAdmin'].entries()) {
    db.run('INSERT INTO groups (ID, quorlID, name, isPublic) VALUES (?, 1, ?, 0)', at + 1, group)
    db.run('INSERT INTO groupMembers (groupID, userID) VALUES (?, 1)', at + 1)
  }
  // People are registered into a group.
  db.run("INSERT INTO groups (quorlID, name) VALUES (1, 'Everybody')")
  grant(db, 1, null, ofEveryMember)
  addHouseCalendar(db, { quorlID: 1, name, color: '#0b6b62' })
  // No idea is without one.
  addNode(db, { tree: 'ideaCategories', quorlID: 1, parentID: null, name: 'General', createTime: now })
}
