/*
 * Merges the policy entries that apply to a user into one policy, turns that into a list of rules,
 * and tests passwords against them. `get` produces the policy that `rules` and `faults` take.
 * `faults` builds its rules through `rules`, so the texts shown and the tests applied come from
 * the same list.
 */
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { PasswordPolicyEntry } from '@api/account.ts'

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

/** The strictest of the rules that hold for everybody, and for members of these groups. */
function get(entries: PasswordPolicyEntry[] = [], groupIDs: Id[] = []): PasswordPolicy {
  // IDs are compared as text, so that 4 and "4" are the same group.
  const own = groupIDs.map(String)
  const applying = entries.filter(
    entry => Number(entry.generalSettings) || entry.affectedGroups?.some(id => own.includes(String(id))),
  )
  // One applying entry that sets the rule is enough, even if others leave it off. A text "0"
  // counts as off.
  const asks = (rule: keyof PasswordPolicyEntry) => applying.some(entry => Number(entry[rule]))
  // Zero, missing or non-numeric values mean no expiry and must not win the minimum: 90, 0 and 30
  // days give 30.
  const days = applying.map(entry => Number(entry.expiresAfterDays)).filter(count => count > 0)
  // The largest length wins, but never less than 8: entries of 6 and 12 give 12, a lone 6 gives 8.
  // `|| 0` keeps an unreadable count from turning the maximum into NaN.
  return {
    maxMinPswdLength: Math.max(shortest, ...applying.map(entry => Number(entry.charCount) || 0)),
    pwdCapitalLetter: asks('atLeastOneCapitalLetter'),
    pwdNumber: asks('atLeastOneNumber'),
    pwdSpecialCharacter: asks('atLeastOneSpecialCharacter'),
    minExpiration: days.length ? Math.min(...days) : false,
  }
}

function rules(policy: PasswordPolicy): PasswordRule[] {
  const charCount = policy.maxMinPswdLength
  const length: PasswordRule = {
    text: lang.t('At least %charCount characters', 'user', { '%charCount': charCount }),
    error: lang.t('The Password needs at least %charCount characters.', 'user', { '%charCount': charCount }),
    holds: password => password.length >= charCount,
  }
  const capital: PasswordRule = {
    text: lang.t('At least one capital letter', 'admin'),
    error: lang.t('The Password needs at least one capital letter.', 'user'),
    // Lowercasing changes only capitals, so "Ä" counts too, while digits and signs don't.
    holds: password => password !== password.toLowerCase(),
  }
  const number: PasswordRule = {
    text: lang.t('At least one number', 'admin'),
    error: lang.t('The Password needs at least one number.', 'user'),
    holds: password => /[0-9]/.test(password),
  }
  const special: PasswordRule = {
    text: lang.t('At least one special character', 'admin'),
    error: lang.t('The Password needs at least one special character.', 'user'),
    // Spaces and hyphens don't count as special, but letters outside a to z, such as "ä", do.
    holds: password => /[^a-zA-Z0-9 -]/.test(password),
  }
  return [
    length,
    ...(policy.pwdCapitalLetter ? [capital] : []),
    ...(policy.pwdNumber ? [number] : []),
    ...(policy.pwdSpecialCharacter ? [special] : []),
  ]
}

/** Says of every rule that the password breaks what it lacks; empty when it will do. */
const faults = (policy: PasswordPolicy, password: string): string =>
  rules(policy)
    .filter(rule => !rule.holds(password))
    .map(rule => rule.error)
    .join(' ')

export const passwordPolicy = { get, rules, faults }
