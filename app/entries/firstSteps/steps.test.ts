import { expect, test } from 'vitest'
import { stepsFor } from './steps.ts'

const settled: Parameters<typeof stepsFor>[0] = {
  newUser: false,
  acceptAbb: { 3: false, 12: false },
  acceptPA: {},
  homeQuorlId: 12,
  quorlList: {},
  gender: 'female',
  hasImage: true,
  requireNewPin: false,
  needNewPWD: false,
}
const locked = { ID: 12, name: '', logo: '', type: '', userProfileRestrictions: { lockedProfileFields: { email: 1 } } }

test.each<[what: string, info: Partial<typeof settled>, steps: string]>([
  ['nothing is missing', {}, ''],
  ['the password is too old', { needNewPWD: true }, 'newPwd'],
  ['the home hotel comes first', { acceptAbb: { 3: true, 7: true, 12: true } }, 'abb12 abb3 abb7 emailSettings'],
  ['the hotel manages e-mail addresses', { hasImage: false, quorlList: { 12: locked as never } }, 'picture'],
  [
    'a new user',
    {
      newUser: true,
      acceptPA: { 12: true },
      gender: 'unknown',
      hasImage: false,
      requireNewPin: true,
      needNewPWD: true,
    },
    'welcome pa12 gender picture newPin emailSettings newPwd',
  ],
])('%s', (_what, info, steps) => {
  const asked = stepsFor({ ...settled, ...info }).map(({ kind, quorlID = '' }) => kind + quorlID)
  expect(asked.join(' ')).toBe(steps)
})
