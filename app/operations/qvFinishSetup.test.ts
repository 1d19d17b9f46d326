import { events } from '@/core/events.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { qvFinishSetup } from './qvFinishSetup.ts'

test('a label that somebody makes while the app runs has its name there', async () => {
  onTestFinished(() => void vi.unstubAllGlobals())
  const labels = [{ ID: 1, name: 'Cot' }]
  const settings = { basicSettings: {}, wording: {}, colorSettings: {}, creditsWording: '' }
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json({ success: true, routines: [], settings, labels })))
  const { house } = qvFinishSetup.of({ quorlID: 1, day: 20_000, flavour: 'housekeeping' })
  await vi.waitFor(() => expect(house.value?.getLabelByID(1)?.name).toBe('Cot'))
  labels.push({ ID: 2, name: 'Fresh fruit' })
  events.emit('cacheUpdated', { names: ['settingGroups'] })
  await vi.waitFor(() => expect(house.value?.getLabelByID(2)?.name).toBe('Fresh fruit'))
})
