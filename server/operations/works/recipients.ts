import { hasValue } from '../../../api/common.ts'
import type { SettingGroup } from '../../../api/operations/works/settings.ts'
import type { Database } from '../../core/data/database.ts'
import { basicSettingsOf } from '../module.ts'
import type { WorkRow } from './rows.ts'

/** The people and groups ("u_12", "g_3") to whom a kind of maintenance goes beforehand. */
function recipientKeys(db: Database, { roomTypeID, quorlID }: Pick<WorkRow, 'roomTypeID' | 'quorlID'>): string[] {
  const type = db.get<{ options: string; recipients: string }>(
    'SELECT options, recipients FROM roomTypes WHERE ID = ?',
    roomTypeID,
  )!
  const own = JSON.parse(type.recipients) as string[]
  const { useDefaultTaskRecipients } = JSON.parse(type.options) as SettingGroup['options']
  const isUsual = hasValue(useDefaultTaskRecipients) || !own.length
  return isUsual ? (basicSettingsOf(db, quorlID, 'ppm').defaultTaskRecipients ?? []) : own
}

/** All of them one by one, as far as they work here. */
export function possibleRecipients(db: Database, work: WorkRow): number[] {
  const keys = recipientKeys(db, work)
  const IDs = (kind: string) =>
    JSON.stringify(keys.flatMap(key => (key.startsWith(`${kind}_`) ? [Number(key.slice(2))] : [])))
  return db
    .all<{ userID: number }>(
      `SELECT userID FROM memberships
       WHERE quorlID = ?1 AND isActivated != '0' AND (userID IN (SELECT value FROM json_each(?2))
         OR userID IN (SELECT userID FROM groupMembers WHERE groupID IN (SELECT value FROM json_each(?3))))
       ORDER BY userID`,
      work.quorlID,
      IDs('u'),
      IDs('g'),
    )
    .map(({ userID }) => userID)
}

/** Whether somebody may take what nobody has: where it goes to some people beforehand, only one of them. */
export function takers(db: Database) {
  const known = new Map<number, number[]>()
  return (work: WorkRow, userID: number): boolean => {
    if (!hasValue(basicSettingsOf(db, work.quorlID, 'ppm').preAssignment)) return true
    let people = known.get(work.roomTypeID)
    if (!people) known.set(work.roomTypeID, (people = possibleRecipients(db, work)))
    return !people.length || people.includes(userID)
  }
}
