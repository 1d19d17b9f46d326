import { ajax } from '@/core/requests/ajax.ts'
import { scanCode } from '@/ui/scan/scanCode.ts'
import { expect, it, vi } from 'vitest'
import { scanLocation } from './scanLocation.ts'

vi.mock('@/ui/scan/scanCode.ts', () => ({ scanCode: vi.fn(), tellUnknownCode: vi.fn() }))

it.each([
  ['a tag', `${location.host}/tag/9VECSCMPZT`, 7],
  ['a typed code', '9vec-scmpzt', 7],
  ['a tag without a location', `${location.host}/tag/ZZZZZZZZZZ`, undefined],
  ['a label with the ID', '{\\"locationID\\":8}', 8],
  ['the code on a bottle', '4006381333931', undefined],
])('finds the location of %s', async (_, code, expected) => {
  vi.stubGlobal('fetch', async (_address: string, { body }: RequestInit) => {
    const isBound = String(body).includes('9VECSCMPZT')
    return new Response(JSON.stringify({ success: true, ...(isBound && { locationID: 7 }) }))
  })
  ajax.setSI('session')
  vi.mocked(scanCode).mockResolvedValue(code)
  expect(await scanLocation()).toBe(expected)
})
