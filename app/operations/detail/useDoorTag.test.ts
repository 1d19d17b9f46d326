import { ajax } from '@/core/requests/ajax.ts'
import type { ScannedTag } from '@/device/tags.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useDoorTag } from './useDoorTag.ts'
import { useWork } from './useWork.ts'

const device = vi.hoisted(() => {
  const fakeDevice = { scan: (_tag: ScannedTag) => {} }
  const onTag = (listener: typeof fakeDevice.scan) => (fakeDevice.scan = listener)
  Object.assign(window, { nativeDevice: { onTag } })
  return fakeDevice
})

test('a scan is handled only after the settings are loaded, because they may require the tag of this room', async () => {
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
  const settingsRequest = Promise.withResolvers<Response>()
  vi.stubGlobal('fetch', (url: string) =>
    url.includes('getSetupState') ? settingsRequest.promise : Promise.resolve(Response.json(details)),
  )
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

  await vi.waitFor(() => expect(loadedWork.work.value).toBeDefined())
  device.scan({ nfcID: 'door 1' })
  expect(startWork).not.toHaveBeenCalled()

  settingsRequest.resolve(Response.json({ success: true, routines: [], labels: [], settings }))
  await vi.waitFor(() => expect(startWork).toHaveBeenCalledOnce())
})
