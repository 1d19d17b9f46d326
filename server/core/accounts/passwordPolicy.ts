import type { PasswordPolicyEntry } from '../../../api/account/account.ts'
import { passwordPolicy } from '../../../api/account/passwordPolicy.ts'
import type { Database } from '../data/database.ts'
import type { Texts } from '../texts.ts'
import { secondsPerDay, unixNow } from '../time/time.ts'

const readPolicies = (text: string) => JSON.parse(text) as PasswordPolicyEntry[]

export const policiesOf = (db: Database, quorlID: number): PasswordPolicyEntry[] =>
  readPolicies(
    db.get<{ passwordPolicies: string }>('SELECT passwordPolicies FROM quorls WHERE ID = ?', quorlID)!.passwordPolicies,
  )

/** Returns the password rules that apply to this user in any of their hotels, each as a rule for everyone. */
export function policiesForUser(db: Database, userID: number): PasswordPolicyEntry[] {
  const quorls = db.all<{ passwordPolicies: string }>(
    `SELECT passwordPolicies FROM memberships JOIN quorls ON quorls.ID = quorlID
     WHERE userID = ? AND isActivated != '0' AND passwordPolicies != '[]'`,
    userID,
  )
  if (!quorls.length) return []
  const groups = db.all<{ groupID: number }>('SELECT groupID FROM groupMembers WHERE userID = ?', userID)
  const groupIDs = groups.map(({ groupID }) => groupID)
  const allPolicies = quorls.flatMap(quorl => readPolicies(quorl.passwordPolicies))
  const policies = passwordPolicy.entriesFor(allPolicies, groupIDs)
  return policies.map(({ affectedGroups: _, ...policy }) => ({ ...policy, generalSettings: true }))
}

/** Lists how a new password violates the user's policies. */
export const passwordFaults = (db: Database, userID: number, password: string, texts: Texts): string[] =>
  passwordPolicy.faults(passwordPolicy.requirementsFor(policiesForUser(db, userID)), password, texts)

/** Call this when a session begins: requires a new password if the current one has expired. */
export function expirePassword(db: Database, userID: number) {
  const { minExpiration } = passwordPolicy.requirementsFor(policiesForUser(db, userID))
  if (!minExpiration) return
  db.tryToWrite(() =>
    db.run(
      'UPDATE users SET needsPassword = 1 WHERE ID = ? AND password IS NOT NULL AND signsOn = 0 AND passwordTime < ?',
      userID,
      unixNow() - minExpiration * secondsPerDay,
    ),
  )
}
