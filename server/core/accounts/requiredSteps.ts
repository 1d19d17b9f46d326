import type { RequiredStep } from '../../../api/account/session.ts'
import type { Database } from '../data/database.ts'
import { day, unixNow } from '../time/time.ts'

/** So long a changed privacy policy can wait for its confirmation. */
const patience = 14 * day

interface Steps {
  wizard: number
  needsPin: number
  /** When a policy changed that was accepted in an older form. */
  privacyTime: number | null
}

const readSteps = (db: Database, userID: number) =>
  db.get<Steps>(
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

/** What this person must do before she goes on. A confirmation can still be put off until `skipEnd`. */
export function requiredStep(db: Database, userID: number): { info?: RequiredStep; skipEnd: number } {
  const { wizard, needsPin, privacyTime } = readSteps(db, userID)
  const skipEnd = (privacyTime ?? unixNow()) + patience
  if (wizard) return { info: 'acceptionRequired', skipEnd }
  if (needsPin) return { info: 'requireNewPin', skipEnd }
  return { info: privacyTime === null ? undefined : 'reconfirmPrivacy', skipEnd }
}
