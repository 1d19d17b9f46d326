import type { RequiredStep } from '../../../api/account/session.ts'
import type { Database } from '../data/database.ts'
import { secondsPerDay, unixNow } from '../time/time.ts'

/** How long users can postpone accepting a changed privacy policy, in seconds. */
const maxPostponeSeconds = 14 * secondsPerDay

interface PendingSteps {
  wizard: number
  needsPin: number
  /**
   * When a privacy policy changed that the user has accepted only in an older version. The earliest time if there are
   * several.
   */
  privacyTime: number | null
}

const readPendingSteps = (db: Database, userID: number) =>
  db.get<PendingSteps>(
    `SELECT isNew OR needsPassword OR EXISTS (
         SELECT 1 FROM memberships JOIN quorls ON quorls.ID = quorlID
         WHERE userID = users.ID AND isActivated != '0' AND acceptTime IS NULL AND asksForTerms) AS wizard,
       needsPin,
       (SELECT min(privacyTime) FROM memberships JOIN quorls ON quorls.ID = quorlID
        WHERE userID = users.ID AND isActivated != '0' AND acceptTime < privacyTime AND privacyTime <= ? AND asksForTerms) AS privacyTime
     FROM users WHERE ID = ?`,
    unixNow(),
    userID,
  )!

/**
 * The step that the user has to complete next, if any. Accepting a changed privacy policy can be postponed until
 * `skipEnd`.
 */
export function requiredStep(db: Database, userID: number): { info?: RequiredStep; skipEnd: number } {
  const { wizard, needsPin, privacyTime } = readPendingSteps(db, userID)
  const skipEnd = (privacyTime ?? unixNow()) + maxPostponeSeconds
  if (wizard) return { info: 'acceptionRequired', skipEnd }
  if (needsPin) return { info: 'requireNewPin', skipEnd }
  return { info: privacyTime === null ? undefined : 'reconfirmPrivacy', skipEnd }
}
