/*
 * Checks which route each kind of link leads to, and that unknown or empty links lead to none.
 */
import { expect, it } from 'vitest'
import { smartTagHost } from '../org/smartTags.ts'
import { addressOfLink } from './appLinks.ts'

// The "&" of the token comes out as %26, so it stays within appToken and adds no username
// parameter.
it.each([
  ['stavora://fwd/17', '/fwd/17'],
  ['stavora://fwd/17/restart', '/fwd/17'],
  ['https://hotel.example/fwd/17', '/fwd/17'],
  [`https://${smartTagHost()}/pool`, '/mobileTag/brisq/code/pool'],
  [`https://${smartTagHost()}/a&b?x=1`, '/mobileTag/brisq/code/a%26b%3Fx%3D1'],
  ['stavora://oauth', '/home'],
  ['stavora://oauth/a&username=b/no', '/login?appToken=a%26username%3Db&error=no'],
  ['stavora://elsewhere/17', undefined],
  ['', undefined],
])('the link %s leads to %s', (link, address) => expect(addressOfLink(link)).toBe(address))
