import { liveCatalog } from '@/i18n/catalog.ts'
import { catalogLoader } from '@/i18n/catalogLoader.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { events } from '../events.ts'
import { language } from './language.ts'

const [english, german] = ['en_US.utf8.stavora', 'de_DE.utf8.stavora']
const pendingRequests = new Map<string, (response: object) => void>()
const arrive = (id: string, ok = true) =>
  pendingRequests.get(catalogLoader.addressOf(id))!({ ok, json: () => Promise.resolve({ id }) })

function choose(id: string) {
  language.resetLanguage()
  language.addLanguage(id, 'user', 20)
  return language.updateCurrentLanguage()
}

afterEach(() => vi.unstubAllGlobals())

test('the last of two quick language changes wins, whichever catalog arrives first', async () => {
  vi.stubGlobal('fetch', (address: string) => new Promise(done => pendingRequests.set(address, done)))
  const changes = [choose(english), choose(german)]
  arrive(german)
  arrive(english)
  await Promise.all(changes)
  expect([liveCatalog.value.id, document.documentElement.lang]).toEqual([german, 'de-DE'])

  for (const isThere of [false, true]) {
    const change = choose(english)
    arrive(english, isThere)
    await change
    expect(liveCatalog.value.id).toBe(isThere ? english : german)
  }
})

test('retries a catalog that failed to load', async () => {
  vi.useFakeTimers()
  const fetching = vi.fn().mockRejectedValueOnce(new TypeError('no network')).mockResolvedValue(Response.json({}))
  vi.stubGlobal('fetch', fetching)
  const isInForce = vi.fn()
  events.on('language_changed', isInForce)
  await choose(german)
  expect(isInForce).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(isInForce).toHaveBeenCalledOnce()
  expect(fetching).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
