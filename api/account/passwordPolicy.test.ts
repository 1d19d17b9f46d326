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

const ofGroup = (entry: PasswordPolicyEntry): PasswordPolicyEntry => ({ affectedGroups: ['7', 8], ...entry })
const general = (entry: PasswordPolicyEntry): PasswordPolicyEntry => ({ generalSettings: true, ...entry })

test.each<[what: string, entries: PasswordPolicyEntry[], groups: number[], policy: Partial<PasswordPolicy>]>([
  ['nothing is asked beyond the length', [], [7], {}],
  ['a low count does not make it shorter', [general({ charCount: 6 })], [], {}],
  ['the longest length holds, also as text', [general({ charCount: '12' }), general({})], [], { maxMinPswdLength: 12 }],
  ['other groups have other rules', [ofGroup({ charCount: 20 })], [9], {}],
  ['a rule that is off asks for nothing', [general({ atLeastOneNumber: '0' })], [], {}],
  ['a member follows the rules of her group', [ofGroup({ atLeastOneNumber: 1 })], [7], { pwdNumber: true }],
  [
    'the shortest time holds, and none is no time',
    [general({ expiresAfterDays: 90 }), general({ expiresAfterDays: '30' }), general({ expiresAfterDays: 0 })],
    [],
    { minExpiration: 30 },
  ],
])('%s', (_what, entries, groups, policy) => {
  expect(passwordPolicy.get(entries, groups)).toEqual({ ...lenient, ...policy })
})

test.each<[password: string, broken: string[]]>([
  ['Harbour-7 lamps!', []],
  ['Harbour-7 lamps', ['special']],
  ['harbour 7 lämps', ['capital']],
  ['Ähre_x', ['characters', 'number']],
])('%s breaks %j', (password, broken) => {
  const strict = { ...lenient, pwdCapitalLetter: true, pwdNumber: true, pwdSpecialCharacter: true }
  const told = passwordPolicy.faults(strict, password, english)
  expect(told.map(text => /characters|capital|number|special/.exec(text)?.[0])).toEqual(broken)
})
