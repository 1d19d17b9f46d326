import { ajax } from '@/core/requests/ajax.ts'
import type { ScannedTag } from '@/device/tags.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { lastDoorTag } from '../lastDoorTag.ts'
import { useDoorTag } from './useDoorTag.ts'
import { useWork } from './useWork.ts'

const device = vi.hoisted(() => {
  const fakeDevice = { scan: (_tag: ScannedTag) => {} }
  const onTag = (listener: typeof fakeDevice.scan) => (fakeDevice.scan = listener)
  Object.assign(window, { nativeDevice: { onTag } })
  return fakeDevice
})

const work = {
  ID: 1,
  quorlID: 1,
  date: '31.12.2026',
  workStatus: 'paused',
  routineType: 'housekeeping',
  flags: [],
  conditions: [],
  workUnit: { roomStatus: '' },
}
const details = { success: true, work, canSetWorkStatus: true, mobileTags: [{ code: 'door 1' }], ownRole: [] }
const settings = { basicSettings: { forceMobileTagIfAvailable: 1 } }
const setup = { success: true, routines: [], labels: [], settings }

/** Opens the page of the work, and returns the function that a scan calls to start it. */
function openWork() {
  ajax.setUID(5)
  const scope = effectScope()
  onTestFinished(() => {
    scope.stop()
    vi.unstubAllGlobals()
  })
  const startWork = vi.fn()
  const loadedWork = scope.run(() => {
    const opened = useWork('housekeeping', 1)
    useDoorTag(opened, startWork)
    return opened
  })!
  return { loadedWork, startWork }
}

test('a scan is handled only after the settings are loaded, because they may require the tag of this room', async () => {
  const settingsRequest = Promise.withResolvers<Response>()
  vi.stubGlobal('fetch', (url: string) =>
    url.includes('getSetupState') ? settingsRequest.promise : Promise.resolve(Response.json(details)),
  )
  const { loadedWork, startWork } = openWork()

  await vi.waitFor(() => expect(loadedWork.work.value).toBeDefined())
  device.scan({ nfcID: 'door 1' })
  expect(startWork).not.toHaveBeenCalled()

  settingsRequest.resolve(Response.json(setup))
  await vi.waitFor(() => expect(startWork).toHaveBeenCalledOnce())
})

test('offline, the scan that has opened the page starts the stored work', async () => {
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  ajax.setUID(5)
  ajax('housekeeping/work/details').setStored({ workID: 1 }, details)
  ajax('housekeeping/getSetupState.json').setStored({ quorlID: 1, type: 'housekeeping' }, setup)
  lastDoorTag.pass({ nfcID: 'door 1' })
  const { startWork } = openWork()
  await vi.waitFor(() => expect(startWork).toHaveBeenCalledOnce())
})
