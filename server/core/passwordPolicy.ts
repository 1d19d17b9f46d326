import type { PasswordPolicyEntry } from '../../api/account.ts'
import type { Database } from './database.ts'
import { day, unixNow } from './time.ts'

const shortestPassword = 8

const readPolicies = (text: string) => JSON.parse(text) as PasswordPolicyEntry[]

export const policiesOf = (db: Database, quorlID: number): PasswordPolicyEntry[] =>
  readPolicies(
    db.get<{ passwordPolicies: string }>('SELECT passwordPolicies FROM quorls WHERE ID = ?', quorlID)!.passwordPolicies,
  )

/** Those that hold for members of these groups, each as one that holds for everybody. */
export const policiesFor = (policies: PasswordPolicyEntry[], groupIDs: number[]): PasswordPolicyEntry[] =>
  policies
    .filter(policy => policy.generalSettings || policy.affectedGroups?.some(id => groupIDs.includes(Number(id))))
    .map(({ affectedGroups: _, ...policy }) => ({ ...policy, generalSettings: true }))

/** What all quorls of this person ask of her password. */
export function policiesForUser(db: Database, userID: number): PasswordPolicyEntry[] {
  const quorls = db.all<{ passwordPolicies: string }>(
    `SELECT passwordPolicies FROM memberships JOIN quorls ON quorls.ID = quorlID
     WHERE userID = ? AND isActivated != '0' AND passwordPolicies != '[]'`,
    userID,
  )
  if (!quorls.length) return []
  const groups = db.all<{ groupID: number }>('SELECT groupID FROM groupMembers WHERE userID = ?', userID)
  return policiesFor(
    quorls.flatMap(quorl => readPolicies(quorl.passwordPolicies)),
    groups.map(({ groupID }) => groupID),
  )
}

/** What is wrong with a new password, in the words of section "user". */
export function passwordFaults(policies: PasswordPolicyEntry[], password: string): string[] {
  const length = Math.max(shortestPassword, ...policies.map(policy => Number(policy.charCount) || 0))
  const asks = (rule: keyof PasswordPolicyEntry) => policies.some(policy => policy[rule])
  const faults: [boolean, string][] = [
    [password.length < length, `The Password needs at least ${length} characters.`],
    [
      asks('atLeastOneCapitalLetter') && password === password.toLowerCase(),
      'The Password needs at least one capital letter.',
    ],
    [asks('atLeastOneNumber') && !/[0-9]/.test(password), 'The Password needs at least one number.'],
    [
      asks('atLeastOneSpecialCharacter') && /^[a-zA-Z0-9 -]*$/.test(password),
      'The Password needs at least one special character.',
    ],
  ]
  return faults.filter(([isBroken]) => isBroken).map(([, words]) => words)
}

/** To be called when a session begins: whoever has an old password needs a new one. */
export function expirePassword(db: Database, userID: number) {
  const days = policiesForUser(db, userID).flatMap(policy => Number(policy.expiresAfterDays) || [])
  const longest = Math.min(...days.filter(count => count > 0))
  if (longest === Infinity) return
  db.run(
    'UPDATE users SET needsPassword = 1 WHERE ID = ? AND password IS NOT NULL AND signsOn = 0 AND passwordTime < ?',
    userID,
    unixNow() - longest * day,
  )
}
