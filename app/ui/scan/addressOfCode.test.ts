import { smartTagHost } from '@/core/house/smartTags.ts'
import { expect, it } from 'vitest'
import { addressOfCode } from './addressOfCode.ts'

it.each([
  ['mobileTagMultiCreate', '/mobileTagMultiCreate'],
  [`https://${smartTagHost()}/a/b`, '/mobileTag/brisq/code/a%2Fb'],
  ['https://hotel.example/#!/news/detail/5', '/news/detail/5'],
  ['https://elsewhere.example/', '/search?q=https%3A%2F%2Felsewhere.example%2F'],
  ['room 214', '/search?q=room%20214'],
])('the code %s leads to %s', (code, address) => expect(addressOfCode(code)).toBe(address))
