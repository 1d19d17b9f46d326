/*
 * Checks that a `cacheUpdated` event reloads a configuration whose scope is still active, but not
 * one whose scope was stopped.
 */
import { events } from '@/core/events.ts'
import { effectScope } from 'vue'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useOperationsConfig } from './qvFinishSetup.ts'

test('new labels are available while the app is running, and only configurations in use are reloaded', async () => {
  const scopes = [effectScope(true), effectScope(true)]
  onTestFinished(() => {
    scopes.forEach(scope => scope.stop())
    vi.unstubAllGlobals()
  })
  const labels = [{ ID: 1, name: 'Cot' }]
  const settings = { basicSettings: {}, wording: {}, colorSettings: {}, creditsWording: '' }
  // Each call needs its own response, since a body can be read only once. It contains the labels
  // as they are at that moment, including ones pushed later.
  const fetched = vi.fn(() => Promise.resolve(Response.json({ success: true, routines: [], settings, labels })))
  vi.stubGlobal('fetch', fetched)
  const [left, shown] = scopes.map((scope, at) =>
    scope.run(() => useOperationsConfig({ quorlID: 1, day: 20_000 + at, flavour: 'housekeeping' })),
  )
  await vi.waitFor(() => [left, shown].forEach(one => expect(one!.config.value?.getLabelByID(1)?.name).toBe('Cot')))
  scopes[0]!.stop()
  labels.push({ ID: 2, name: 'Fresh fruit' })
  events.emit('cacheUpdated', { names: ['settingGroups'] })
  await vi.waitFor(() => expect(shown!.config.value?.getLabelByID(2)?.name).toBe('Fresh fruit'))
  // Two first loads, for days 20000 and 20001, and one reload for the remaining scope.
  expect(fetched).toHaveBeenCalledTimes(3)
})
