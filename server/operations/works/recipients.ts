import { hasValue } from '../../../api/common.ts'
import type { SettingGroup } from '../../../api/operations/works/settings.ts'
import type { Database } from '../../core/data/database.ts'
import { basicSettingsOf } from '../operationsSettings.ts'
import type { WorkRow } from './rows.ts'

/** Returns the keys ("u_12", "g_3") of the users and groups who get this kind of maintenance. */
function recipientKeys(db: Database, { roomTypeID, quorlID }: Pick<WorkRow, 'roomTypeID' | 'quorlID'>): string[] {
  const type = db.get<{ options: string; recipients: string }>(
    'SELECT options, recipients FROM roomTypes WHERE ID = ?',
    roomTypeID,
  )!
  const ownRecipients = JSON.parse(type.recipients) as string[]
  const { useDefaultTaskRecipients } = JSON.parse(type.options) as SettingGroup['options']
  const usesDefault = hasValue(useDefaultTaskRecipients) || !ownRecipients.length
  return usesDefault ? (basicSettingsOf(db, quorlID, 'ppm').defaultTaskRecipients ?? []) : ownRecipients
}

/** Returns the active users who can get this maintenance work, including the members of groups. */
export function possibleRecipients(db: Database, work: WorkRow): number[] {
  const keys = recipientKeys(db, work)
  const idsWith = (prefix: 'u_' | 'g_') =>
    keys.filter(key => key.startsWith(prefix)).map(key => Number(key.slice(prefix.length)))
  const recipients = db.all<{ userID: number }>(
    `SELECT userID FROM memberships
     WHERE quorlID = ?1 AND isActivated != '0' AND (userID IN (SELECT value FROM json_each(?2))
       OR userID IN (SELECT userID FROM groupMembers WHERE groupID IN (SELECT value FROM json_each(?3))))
     ORDER BY userID`,
    work.quorlID,
    JSON.stringify(idsWith('u_')),
    JSON.stringify(idsWith('g_')),
  )
  return recipients.map(({ userID }) => userID)
}

/**
 * Returns a function that checks whether a user may accept an unassigned work. With pre-assignment, only its possible
 * recipients may.
 */
export function acceptanceCheck(db: Database) {
  const recipientsByType = new Map<number, number[]>()
  return (work: WorkRow, userID: number): boolean => {
    if (!hasValue(basicSettingsOf(db, work.quorlID, 'ppm').preAssignment)) return true
    const recipients = recipientsByType.get(work.roomTypeID) ?? possibleRecipients(db, work)
    recipientsByType.set(work.roomTypeID, recipients)
    return !recipients.length || recipients.includes(userID)
  }
}
