import { smartTagHost } from '@/core/org/smartTags.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { expect, it, vi } from 'vitest'
import { addressOfCode } from './addressOfCode.ts'

vi.mock('@/core/requests/ajax.ts', async original => {
  const module = await original<{ ajax: typeof ajax }>()
  const post = async ({ code }: { code: string }) => ({ ID: code === 'ABCDEFGH23' ? 7 : 0 })
  return { ...module, ajax: Object.assign(() => ({ post }), module.ajax) }
})

it.each([
  ['mobileTagMultiCreate', '/mobileTagMultiCreate'],
  [`https://${smartTagHost()}/a/b`, '/mobileTag/brisq/code/a%2Fb'],
  ['http://former.example:8080/tag/ABCDEFGH23', '/mobileTag/brisq/code/ABCDEFGH23'],
  ['https://hotel.example/#!/news/detail/5', '/news/detail/5'],
  ['https://elsewhere.example/', '/search?q=https%3A%2F%2Felsewhere.example%2F'],
  ['room 214', '/search?q=room%20214'],
  ['abcde fgh23', '/mobileTag/brisq/code/ABCDEFGH23'],
  ['department', '/search?q=department'],
])('the code %s leads to %s', async (code, address) => expect(await addressOfCode(code)).toBe(address))
