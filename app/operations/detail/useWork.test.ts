import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { WorkStep } from '@api/operations/works/steps.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { workKey } from '../workTexts.ts'
import { useWork } from './useWork.ts'

test('checklists that need a tag are unlocked while "Start" is being sent, and locked again if it is aborted offline', async () => {
  const work = { ID: 1, quorlID: 1, date: '31.12.2026', workStatus: 'open', flags: [], workUnit: { roomStatus: '' } }
  const details = { success: true, work, mobileTags: [{ code: 'door' }] }
  const settings = { basicSettings: { forceMobileTagIfAvailable: 1 } }
  const setup = { success: true, routines: [], labels: [], settings }
  vi.stubGlobal('fetch', async (url: string) => Response.json(url.includes('getSetupState') ? setup : details))
  ajax.setUID(5)
  const scope = effectScope()
  onTestFinished(() => {
    scope.stop()
    vi.unstubAllGlobals()
  })
  const { actions } = scope.run(() => useWork('ppm', 1))!
  await vi.waitFor(() => expect(actions.value.isLocked).toBe(true))

  const send = (status: WorkStep) =>
    void pendingChanges.addAndWait({ path: 'status', body: { status }, title: '', about: workKey(1), isStep: true })
  send('in_progress')
  expect(actions.value.isLocked).toBe(false)
  // The device is offline: the page stops waiting for the responses.
  pendingChanges.leavePage(workKey(1))
  expect(actions.value.isLocked).toBe(false)
  send('abort')
  pendingChanges.leavePage(workKey(1))
  expect(actions.value.isLocked).toBe(true)
})
