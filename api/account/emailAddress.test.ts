/*
 * Checks which texts isEmailAddress accepts, from an empty one to two addresses in one.
 */
import { expect, test } from 'vitest'
import { isEmailAddress } from './emailAddress.ts'

// The third address ends in a space, which passes because the text is trimmed before matching.
test.each([
  ['', true],
  ['ann@hotel.example', true],
  ["o'hara+night@desk.hotel.example ", true],
  ['@hotel.example', false],
  ['ann@hotel', false],
  ['ann@.example', false],
  ['ann@hotel..example', false],
  ['ann@hotel.', false],
  ['ann b@hotel.example', false],
  ['ann@hotel,com.example', false],
  ['ann@hotel.example;ben@hotel.example', false],
])('isEmailAddress(%j) returns %s', (text, isRight) => expect(isEmailAddress(text)).toBe(isRight))
