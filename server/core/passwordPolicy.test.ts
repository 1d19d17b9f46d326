import { expect, test } from 'vitest'
import { passwordFaults, policiesFor } from './passwordPolicy.ts'

const policies = [
  { generalSettings: true, charCount: 6 },
  { affectedGroups: [3], charCount: '10', atLeastOneNumber: true },
  { affectedGroups: ['4'], atLeastOneCapitalLetter: true, atLeastOneSpecialCharacter: true },
]

test.for([
  [[], 'seven77', /8 characters/],
  [[], 'eight888', undefined],
  [[3], 'nine99999', /10 characters/],
  [[3], 'ten letters', /one number/],
  [[4], 'no capital!', /capital letter/],
  [[4], 'Not-special 1', /special character/],
  [[4], 'Überraschung', undefined],
  [[3, 4], 'Grüße aus 7', undefined],
] as const)('members of %j may take "%s": %s', ([groups, password, fault]) => {
  const [first] = passwordFaults(policiesFor(policies, [...groups]), password)
  if (fault) expect(first).toMatch(fault)
  else expect(first).toBeUndefined()
})
