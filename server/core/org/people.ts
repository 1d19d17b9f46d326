import type { UserDetails } from '../../../api/account/account.ts'
import type { QuorlEntry } from '../../../api/org/directory.ts'
import { omitNulls, type Database } from '../data/database.ts'
import { isAdmin, areaAccessSql, isInternalSql } from './rights.ts'

/**
 * Columns for the directory. ?1 is a JSON list of the hotels that the reader can see. The picture of a user is included
 * only if they show it in one of these hotels.
 */
export const userColumns = `
  ID, name, givenName, surName, lastChange, gender, position, department, role, homequorlID,
  lastLogin / 86400 * 86400 AS lastLogin, -- only the day, since the exact time is private
  signsOn AS passwordsDisabled,
  CASE WHEN image IS NOT NULL AND EXISTS (
    SELECT 1 FROM memberships
    WHERE userID = users.ID AND quorlID IN (SELECT value FROM json_each(?1)) AND states LIKE '%showUserImage%')
  THEN image END AS image`

/** Returns the settings of a hotel in `quorl.json` that have no column of their own. */
export const quorlOptions = (db: Database, quorlID: number): Partial<QuorlEntry> =>
  JSON.parse(db.get<{ options: string }>('SELECT options FROM quorls WHERE ID = ?', quorlID)?.options ?? '{}')

/** Returns the profile fields of this user that their home hotel hides from the viewer. */
export function hiddenFields(db: Database, person: { ID: number; homequorlID: number }, viewerID: number): string[] {
  if (person.ID === viewerID) return []
  const { showForAdmins, ...flags } = quorlOptions(db, person.homequorlID).hideProfileInfos ?? {}
  if (showForAdmins && isAdmin(db, viewerID, person.homequorlID)) return []
  // The flags have the names of the fields, except for the email address.
  const hiddenNames = Object.entries(flags).filter(([, isHidden]) => isHidden)
  return hiddenNames.map(([name]) => (name === 'hideEmail' ? 'email' : name))
}

interface DetailsRow extends UserDetails {
  ID: number
  homequorlID: number
  hidesEmail: number
  /**
   * 1: the viewer may see a member list with this user; 0: there is none; null: the viewer has no access to it, or the
   * user has left.
   */
  isListed: 0 | 1 | null
  /** Whether the viewer is an internal user of the same hotel. */
  isColleague: 0 | 1
}

const colleagueFields = ['birthDate', 'startDate']
const contactFields = ['email', 'telefon', ...colleagueFields]
const workFields = ['position', 'department', 'lastLogin']

/**
 * Returns the profile of a user as colleagues in these hotels may see it. Undefined if the user never belonged to any
 * of them.
 */
export function readPerson(
  db: Database,
  userID: number,
  viewerID: number,
  quorlIDs: number[],
): UserDetails | undefined {
  // Selects the given hotels where this user works. `condition` is about user ?1, but here the viewer is ?3.
  const sharedQuorlsSql = (condition: string) =>
    `FROM quorls WHERE ID IN (SELECT value FROM json_each(?1))
       AND ID IN (SELECT quorlID FROM memberships WHERE userID = users.ID AND isActivated != '0')
       AND ${condition.replaceAll('?1', '?3')}`
  const row = db.get<DetailsRow>(
    `SELECT ${userColumns}, email, telefon, birthDate, startDate,
       coalesce(options ->> 'hideEmail', 0) AS hidesEmail,
       (SELECT max(products LIKE '%"memberlist"%') ${sharedQuorlsSql(areaAccessSql('quorls.ID', "'noMembers'"))}) AS isListed,
       EXISTS (SELECT 1 ${sharedQuorlsSql(isInternalSql('quorls.ID'))}) AS isColleague
     FROM users
     WHERE ID = ?2 AND EXISTS (
       SELECT 1 FROM memberships WHERE userID = users.ID AND quorlID IN (SELECT value FROM json_each(?1)))`,
    JSON.stringify(quorlIDs),
    userID,
    viewerID,
  )
  if (!row) return undefined
  const { hidesEmail, isListed, isColleague, ...person } = row
  const hidden = hiddenFields(db, person, viewerID)
  if (userID !== viewerID) {
    if (hidesEmail) hidden.push('email')
    if (!isListed) hidden.push(...contactFields)
    if (!isColleague) hidden.push(...colleagueFields)
    if (isListed === null) hidden.push(...workFields)
  }
  const visibleFields = Object.entries(person).filter(([field]) => !hidden.includes(field))
  return omitNulls(Object.fromEntries(visibleFields) as UserDetails)
}

/** Returns the time zone of the user's home hotel. */
export const timezoneOf = (db: Database, userID: number): string =>
  db.get<{ timezone: string }>(
    'SELECT timezone FROM quorls WHERE ID = (SELECT homequorlID FROM users WHERE ID = ?)',
    userID,
  )!.timezone

export const timezoneOfQuorl = (db: Database, quorlID: number): string =>
  db.get<{ timezone: string }>('SELECT timezone FROM quorls WHERE ID = ?', quorlID)!.timezone
