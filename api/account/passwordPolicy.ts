import type { PasswordPolicyEntry } from './account.ts'
import type { LookUp } from '../texts/catalog.ts'
import { hasValue, type Id } from '../common.ts'

/** Requirements for a new password. */
export interface PasswordPolicy {
  maxMinPswdLength: number
  pwdCapitalLetter: boolean
  pwdNumber: boolean
  pwdSpecialCharacter: boolean
  /** Number of days after which a password expires, or false. */
  minExpiration: number | false
}

export interface PasswordRule {
  /** The requirement as shown to the user, such as "At least one number". */
  text: string
  /** Error text for a password that breaks the rule. */
  error: string
  holds(password: string): boolean
}

const defaultMinLength = 8

/** Returns the rules that apply to everybody, and those for members of these groups. */
function entriesFor(entries: PasswordPolicyEntry[], groupIDs: Id[] = []): PasswordPolicyEntry[] {
  const ownGroupIDs = groupIDs.map(String)
  return entries.filter(
    entry => hasValue(entry.generalSettings) || entry.affectedGroups?.some(id => ownGroupIDs.includes(`${id}`)),
  )
}

/**
 * Returns the requirements for the passwords of users in these groups. If several rules apply, the strictest one
 * counts.
 */
function requirementsFor(entries: PasswordPolicyEntry[] = [], groupIDs?: Id[]): PasswordPolicy {
  const applyingEntries = entriesFor(entries, groupIDs)
  const isRequired = (rule: keyof PasswordPolicyEntry) => applyingEntries.some(entry => hasValue(entry[rule]))
  const minLengths = applyingEntries.map(entry => Number(entry.charCount) || 0)
  const expirationDays = applyingEntries.map(entry => Number(entry.expiresAfterDays)).filter(days => days > 0)
  return {
    maxMinPswdLength: Math.max(defaultMinLength, ...minLengths),
    pwdCapitalLetter: isRequired('atLeastOneCapitalLetter'),
    pwdNumber: isRequired('atLeastOneNumber'),
    pwdSpecialCharacter: isRequired('atLeastOneSpecialCharacter'),
    minExpiration: expirationDays.length ? Math.min(...expirationDays) : false,
  }
}

/** Returns the rules of a policy, with their texts in the user's language. */
function rules(policy: PasswordPolicy, { t, tn }: LookUp): PasswordRule[] {
  const charCount = policy.maxMinPswdLength
  const count = { '%count': charCount }
  const length: PasswordRule = {
    text: tn('At least %count character', 'At least %count characters', charCount, 'user', count),
    error: tn(
      'The password needs at least %count character.',
      'The password needs at least %count characters.',
      charCount,
      'user',
      count,
    ),
    holds: password => password.length >= charCount,
  }
  const capital: PasswordRule = {
    text: t('At least one capital letter', 'admin'),
    error: t('The Password needs at least one capital letter.', 'user'),
    holds: password => password !== password.toLowerCase(),
  }
  const number: PasswordRule = {
    text: t('At least one number', 'admin'),
    error: t('The Password needs at least one number.', 'user'),
    holds: password => /[0-9]/.test(password),
  }
  const special: PasswordRule = {
    text: t('At least one special character', 'admin'),
    error: t('The Password needs at least one special character.', 'user'),
    holds: password => /[^a-zA-Z0-9 -]/.test(password),
  }
  const policyRules = [length]
  if (policy.pwdCapitalLetter) policyRules.push(capital)
  if (policy.pwdNumber) policyRules.push(number)
  if (policy.pwdSpecialCharacter) policyRules.push(special)
  return policyRules
}

/** Returns the error text of each rule that the password breaks. */
const faults = (policy: PasswordPolicy, password: string, lang: LookUp): string[] =>
  rules(policy, lang)
    .filter(rule => !rule.holds(password))
    .map(rule => rule.error)

export const passwordPolicy = { entriesFor, requirementsFor, rules, faults }
