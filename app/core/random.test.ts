import { afterEach, expect, it, vi } from 'vitest'
import { generatePassword, makeid, randomText } from './random.ts'

afterEach(() => vi.restoreAllMocks())

it('skips random numbers that would favour the first characters', () => {
  const draws = [2 ** 32 - 1, 5, 2 ** 32 - 2]
  vi.spyOn(crypto, 'getRandomValues').mockImplementation(array => {
    ;(array as Uint32Array)[0] = draws.shift()!
    return array
  })
  expect(randomText(2, 'abc')).toBe('cc')
})

it('generates IDs of 32 letters and digits', () => {
  expect(makeid()).toMatch(/^[A-Za-z0-9]{32}$/)
  expect(makeid()).not.toBe(makeid())
})

it.each([
  [undefined, 8],
  [5, 8],
  [NaN, 8],
  [9, 9],
  [12, 12],
])(
  'generatePassword(%s) has %i characters, of every required kind, and none that are easily confused',
  (requestedLength, length) => {
    for (let i = 0; i < 200; i++) {
      const password = generatePassword(requestedLength)
      expect(password).toHaveLength(length)
      expect(password).toMatch(/^(?=.*[A-Z])(?=.*\d)(?!.*[0O1Il])[A-Za-z\d]*[!@#$%&()+?><=][A-Za-z\d]*$/)
    }
  },
)
