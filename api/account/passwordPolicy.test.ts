/*
 * Checks both halves of passwordPolicy: how the entries that apply to a user merge into one set of
 * requirements, and which of these a password breaks. Both tables build on the same lenient
 * policy, so a case in the first one names only what differs from it.
 */
import type { PasswordPolicyEntry } from './account.ts'
import { expect, test } from 'vitest'
import { lookUpIn } from '../texts/catalog.ts'
import { passwordPolicy, type PasswordPolicy } from './passwordPolicy.ts'

const english = lookUpIn(() => ({ custom: {}, sections: {}, pluralCat: count => (count === 1 ? 0 : 1) }))

const lenient: PasswordPolicy = {
  maxMinPswdLength: 8,
  pwdCapitalLetter: false,
  pwdNumber: false,
  pwdSpecialCharacter: false,
  minExpiration: false,
}

/**
 * The IDs mix a string and a number, while the cases pass numbers: group 7 matches '7' only
 * because entriesFor compares IDs as text.
 */
const forGroup = (entry: PasswordPolicyEntry): PasswordPolicyEntry => ({ affectedGroups: ['7', 8], ...entry })
const general = (entry: PasswordPolicyEntry): PasswordPolicyEntry => ({ generalSettings: true, ...entry })

test.each<[what: string, entries: PasswordPolicyEntry[], groups: number[], policy: Partial<PasswordPolicy>]>([
  ['without rules, only the default minimum length applies', [], [7], {}],
  ["a rule can't go below the default minimum length", [general({ charCount: 6 })], [], {}],
  [
    'the largest minimum length applies, also if it is a string',
    [general({ charCount: '12' }), general({})],
    [],
    { maxMinPswdLength: 12 },
  ],
  ['rules of other groups are ignored', [forGroup({ charCount: 20 })], [9], {}],
  ['a rule set to "0" is off', [general({ atLeastOneNumber: '0' })], [], {}],
  ['a rule of a group applies to its members', [forGroup({ atLeastOneNumber: 1 })], [7], { pwdNumber: true }],
  [
    'the shortest expiry applies, and 0 means none',
    [general({ expiresAfterDays: 90 }), general({ expiresAfterDays: '30' }), general({ expiresAfterDays: 0 })],
    [],
    { minExpiration: 30 },
  ],
])('%s', (_what, entries, groups, policy) => {
  expect(passwordPolicy.requirementsFor(entries, groups)).toEqual({ ...lenient, ...policy })
})

// A hyphen and a space don't count as special, but "ä" and "_" do. "Ähre_x" has its capital in
// "Ä", but only 6 of 8 characters and no digit.
test.each<[password: string, broken: string[]]>([
  ['Harbour-7 lamps!', []],
  ['Harbour-7 lamps', ['special']],
  ['harbour 7 lämps', ['capital']],
  ['Ähre_x', ['characters', 'number']],
])('%s breaks %j', (password, broken) => {
  const strict = { ...lenient, pwdCapitalLetter: true, pwdNumber: true, pwdSpecialCharacter: true }
  const errors = passwordPolicy.faults(strict, password, english)
  // Reduces each error to one telling word, in the order in which the rules are added.
  expect(errors.map(text => /characters|capital|number|special/.exec(text)?.[0])).toEqual(broken)
})
