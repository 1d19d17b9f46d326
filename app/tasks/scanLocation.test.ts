import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { scanCode, showUnknownCode } from '@/ui/scan/scanCode.ts'
import { expect, it, vi } from 'vitest'
import { scanLocation } from './scanLocation.ts'

vi.mock('@/ui/scan/scanCode.ts', () => ({ scanCode: vi.fn(), showUnknownCode: vi.fn() }))

it.each([
  ['a tag', `${location.host}/tag/9VECSCMPZT`, 7],
  ['a typed code', '9vec-scmpzt', 7],
  ['a tag without a location', `${location.host}/tag/ZZZZZZZZZZ`, undefined],
  ['a label with the ID', '{\\"locationID\\":8}', 8],
  ['a label of a deleted location', '{\\"locationID\\":9}', undefined],
  ['the code on a bottle', '4006381333931', undefined],
])('finds the location of %s', async (_, code, expected) => {
  const children = [7, 8].map(ID => ({ ID, name: `Room ${ID}`, level: 2 }))
  const locations = { 1: { ID: 1, name: 'Hotel', level: 1, children } }
  vi.stubGlobal('fetch', async (_address: string, { body }: RequestInit) => {
    const isBound = String(body).includes('9VECSCMPZT')
    return new Response(JSON.stringify({ success: true, locations, ...(isBound && { locationID: 7 }) }))
  })
  ajax.setSI('session')
  events.emit('loginComplete', { isCache: false })
  vi.mocked(scanCode).mockResolvedValue(code)
  vi.mocked(showUnknownCode).mockClear()
  expect(await scanLocation()).toBe(expected)
  expect(showUnknownCode).toHaveBeenCalledTimes(expected ? 0 : 1)
})
