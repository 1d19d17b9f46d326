import { ajax } from '@/core/requests/ajax.ts'
import { scanCode } from '@/ui/scan/scanCode.ts'
import { expect, it, vi } from 'vitest'
import { scanPlace } from './scanPlace.ts'

vi.mock('@/ui/scan/scanCode.ts', () => ({ scanCode: vi.fn(), tellUnknownCode: vi.fn() }))

it.each([
  ['a tag that hangs there', `${location.host}/tag/9VECSCMPZT`, 7],
  ['its code as somebody types it', '9vec-scmpzt', 7],
  ['a tag that hangs nowhere', `${location.host}/tag/ZZZZZZZZZZ`, undefined],
  ['a label with its number', '{\\"locationID\\":8}', 8],
  ['the code on a bottle', '4006381333931', undefined],
])('a place is known by %s', async (_, code, expected) => {
  vi.stubGlobal('fetch', async (_address: string, { body }: RequestInit) => {
    const isBound = String(body).includes('9VECSCMPZT')
    return new Response(JSON.stringify({ success: true, ...(isBound && { locationID: 7 }) }))
  })
  ajax.setSI('session')
  vi.mocked(scanCode).mockResolvedValue(code)
  expect(await scanPlace()).toBe(expected)
})
