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
function applying(entries: PasswordPolicyEntry[], groupIDs: Id[] = []): PasswordPolicyEntry[] {
  const ownGroupIDs = groupIDs.map(String)
  return entries.filter(
    entry => hasValue(entry.generalSettings) || entry.affectedGroups?.some(id => ownGroupIDs.includes(`${id}`)),
  )
}

/**
 * Returns the requirements for the passwords of users in these groups. If several rules apply, the strictest one
 * counts.
 */
function get(entries: PasswordPolicyEntry[] = [], groupIDs?: Id[]): PasswordPolicy {
  const ownRules = applying(entries, groupIDs)
  const requires = (rule: keyof PasswordPolicyEntry) => ownRules.some(entry => hasValue(entry[rule]))
  const days = ownRules.map(entry => Number(entry.expiresAfterDays)).filter(count => count > 0)
  return {
    maxMinPswdLength: Math.max(defaultMinLength, ...ownRules.map(entry => Number(entry.charCount) || 0)),
    pwdCapitalLetter: requires('atLeastOneCapitalLetter'),
    pwdNumber: requires('atLeastOneNumber'),
    pwdSpecialCharacter: requires('atLeastOneSpecialCharacter'),
    minExpiration: days.length ? Math.min(...days) : false,
  }
}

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
  return [
    length,
    ...(policy.pwdCapitalLetter ? [capital] : []),
    ...(policy.pwdNumber ? [number] : []),
    ...(policy.pwdSpecialCharacter ? [special] : []),
  ]
}

/** Returns the error text of each rule that the password breaks. */
const faults = (policy: PasswordPolicy, password: string, lang: LookUp): string[] =>
  rules(policy, lang)
    .filter(rule => !rule.holds(password))
    .map(rule => rule.error)

export const passwordPolicy = { applying, get, rules, faults }
