import type { PasswordPolicyEntry } from '../../../api/account/account.ts'
import { passwordPolicy } from '../../../api/account/passwordPolicy.ts'
import type { Database } from '../data/database.ts'
import type { Texts } from '../texts.ts'
import { day, unixNow } from '../time/time.ts'

const readPolicies = (text: string) => JSON.parse(text) as PasswordPolicyEntry[]

export const policiesOf = (db: Database, quorlID: number): PasswordPolicyEntry[] =>
  readPolicies(
    db.get<{ passwordPolicies: string }>('SELECT passwordPolicies FROM quorls WHERE ID = ?', quorlID)!.passwordPolicies,
  )

/** What all quorls of this person ask of her password, each rule as one that holds for everybody. */
export function policiesForUser(db: Database, userID: number): PasswordPolicyEntry[] {
  const quorls = db.all<{ passwordPolicies: string }>(
    `SELECT passwordPolicies FROM memberships JOIN quorls ON quorls.ID = quorlID
     WHERE userID = ? AND isActivated != '0' AND passwordPolicies != '[]'`,
    userID,
  )
  if (!quorls.length) return []
  const groups = db.all<{ groupID: number }>('SELECT groupID FROM groupMembers WHERE userID = ?', userID)
  const policies = passwordPolicy.applying(
    quorls.flatMap(quorl => readPolicies(quorl.passwordPolicies)),
    groups.map(({ groupID }) => groupID),
  )
  return policies.map(({ affectedGroups: _, ...policy }) => ({ ...policy, generalSettings: true }))
}

/** What is wrong with a new password for this person. */
export const passwordFaults = (db: Database, userID: number, password: string, texts: Texts): string[] =>
  passwordPolicy.faults(passwordPolicy.get(policiesForUser(db, userID)), password, texts)

/** To be called when a session begins: whoever has an old password needs a new one. */
export function expirePassword(db: Database, userID: number) {
  const { minExpiration } = passwordPolicy.get(policiesForUser(db, userID))
  if (!minExpiration) return
  db.whenPossible(() =>
    db.run(
      'UPDATE users SET needsPassword = 1 WHERE ID = ? AND password IS NOT NULL AND signsOn = 0 AND passwordTime < ?',
      userID,
      unixNow() - minExpiration * day,
    ),
  )
}
