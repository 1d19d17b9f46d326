import type { PasswordPolicyEntry } from './account.ts'
import type { LookUp } from '../texts/catalog.ts'
import { hasValue, type Id } from '../common.ts'

/** What a new password must fulfil. */
export interface PasswordPolicy {
  maxMinPswdLength: number
  pwdCapitalLetter: boolean
  pwdNumber: boolean
  pwdSpecialCharacter: boolean
  /** Days until it expires. */
  minExpiration: number | false
}

export interface PasswordRule {
  /** "At least one number" */
  text: string
  /** Why a password that breaks it is refused. */
  error: string
  holds(password: string): boolean
}

const shortest = 8

/** Those that hold for everybody, and for members of these groups. */
function applying(entries: PasswordPolicyEntry[], groupIDs: Id[] = []): PasswordPolicyEntry[] {
  const own = groupIDs.map(String)
  return entries.filter(
    entry => hasValue(entry.generalSettings) || entry.affectedGroups?.some(id => own.includes(`${id}`)),
  )
}

/** The strictest of the rules that apply. */
function get(entries: PasswordPolicyEntry[] = [], groupIDs?: Id[]): PasswordPolicy {
  const own = applying(entries, groupIDs)
  const asks = (rule: keyof PasswordPolicyEntry) => own.some(entry => hasValue(entry[rule]))
  const days = own.map(entry => Number(entry.expiresAfterDays)).filter(count => count > 0)
  return {
    maxMinPswdLength: Math.max(shortest, ...own.map(entry => Number(entry.charCount) || 0)),
    pwdCapitalLetter: asks('atLeastOneCapitalLetter'),
    pwdNumber: asks('atLeastOneNumber'),
    pwdSpecialCharacter: asks('atLeastOneSpecialCharacter'),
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

/** Says of every rule that the password breaks what it lacks. */
const faults = (policy: PasswordPolicy, password: string, lang: LookUp): string[] =>
  rules(policy, lang)
    .filter(rule => !rule.holds(password))
    .map(rule => rule.error)

export const passwordPolicy = { applying, get, rules, faults }
