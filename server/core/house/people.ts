import type { UserDetails } from '../../../api/account/account.ts'
import type { QuorlEntry } from '../../../api/house/directory.ts'
import { known, type Database } from '../data/database.ts'
import { isAdmin, isLetIn, isOfHouse } from './rights.ts'

/**
 * What the directory knows of a person. ?1 are the quorls in which it is read, as JSON: a picture is shown only in those
 * that the person chose for it.
 */
export const userColumns = `
  ID, name, givenName, surName, lastChange, gender, position, department, role, homequorlID,
  lastLogin / 86400 * 86400 AS lastLogin, -- the day: nobody needs to know when a colleague comes and goes
  signsOn AS passwordsDisabled,
  CASE WHEN image IS NOT NULL AND EXISTS (
    SELECT 1 FROM memberships
    WHERE userID = users.ID AND quorlID IN (SELECT value FROM json_each(?1)) AND states LIKE '%showUserImage%')
  THEN image END AS image`

/** What quorl.json tells of a quorl beyond the columns. */
export const quorlOptions = (db: Database, quorlID: number): Partial<QuorlEntry> =>
  JSON.parse(db.get<{ options: string }>('SELECT options FROM quorls WHERE ID = ?', quorlID)?.options ?? '{}')

/** The fields of a person that her home quorl hides from whoever asks. */
export function hiddenFields(db: Database, person: { ID: number; homequorlID: number }, viewerID: number): string[] {
  if (person.ID === viewerID) return []
  const { showForAdmins, ...hidden } = quorlOptions(db, person.homequorlID).hideProfileInfos ?? {}
  if (showForAdmins && isAdmin(db, viewerID, person.homequorlID)) return []
  return Object.entries(hidden).flatMap(([field, isHidden]) => {
    if (!isHidden) return []
    return field === 'hideEmail' ? 'email' : field
  })
}

interface DetailsRow extends UserDetails {
  ID: number
  homequorlID: number
  hidesEmail: number
  /** Null where the viewer is kept out of the members, or the person has left, 0 where there is no list of them. */
  isListed: 0 | 1 | null
  /** Whether the viewer is of the same house, and not from outside. */
  isColleague: 0 | 1
}

const ofColleagues = ['birthDate', 'startDate']
const details = ['email', 'telefon', ...ofColleagues]
const work = ['position', 'department', 'lastLogin']

/** What colleagues in these quorls may know of a person; nothing when she has never worked in any of them. */
export function readPerson(
  db: Database,
  userID: number,
  viewerID: number,
  quorlIDs: number[],
): UserDetails | undefined {
  const shared = (condition: string) =>
    `FROM quorls WHERE ID IN (SELECT value FROM json_each(?1))
       AND ID IN (SELECT quorlID FROM memberships WHERE userID = users.ID AND isActivated != '0')
       AND ${condition.replaceAll('?1', '?3')}`
  const row = db.get<DetailsRow>(
    `SELECT ${userColumns}, email, telefon, birthDate, startDate,
       coalesce(options ->> 'hideEmail', 0) AS hidesEmail,
       (SELECT max(products LIKE '%"memberlist"%') ${shared(isLetIn('quorls.ID', "'noMembers'"))}) AS isListed,
       EXISTS (SELECT 1 ${shared(isOfHouse('quorls.ID'))}) AS isColleague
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
    if (!isListed) hidden.push(...details)
    if (!isColleague) hidden.push(...ofColleagues)
    if (isListed === null) hidden.push(...work)
  }
  return known(Object.fromEntries(Object.entries(person).filter(([field]) => !hidden.includes(field))) as UserDetails)
}

/** Where the person works, clocks show this time. */
export const timezoneOf = (db: Database, userID: number): string =>
  db.get<{ timezone: string }>(
    'SELECT timezone FROM quorls WHERE ID = (SELECT homequorlID FROM users WHERE ID = ?)',
    userID,
  )!.timezone

export const timezoneOfQuorl = (db: Database, quorlID: number): string =>
  db.get<{ timezone: string }>('SELECT timezone FROM quorls WHERE ID = ?', quorlID)!.timezone
