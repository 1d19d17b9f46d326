import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { expect, it, vi } from 'vitest'
import { withConfirmedSteps } from './applyStep.ts'

it('applies confirmed steps until the work is loaded again, or a later step is rejected', async () => {
  const respond = vi.fn(() => Response.json({ success: true, since: 200 }))
  vi.stubGlobal('fetch', async () => respond())
  ajax.setUID(5)
  events.emit('loginComplete', { isCache: true })
  pendingChanges.start({ sendAnswers: async () => true, uploadFiles: vi.fn() })
  const done = { path: 'status', body: { status: 'done' }, title: 'Clean', about: 'work 1', isStep: true }
  pendingChanges.add(done)
  await vi.waitFor(() => expect(pendingChanges.pending).toEqual([]))
  const workSince = (ID: number, since: number) =>
    ({ ID, since, workStatus: 'in_progress', routineType: 'housekeeping', workUnit: { roomStatus: '' } }) as WorkGroup
  const states = () =>
    [workSince(1, 100), workSince(1, 200), workSince(2, 100)]
      .map(withConfirmedSteps)
      .map(({ workStatus }) => workStatus)
  expect(states()).toEqual(['inspection_pending', 'in_progress', 'in_progress'])
  // An extra task, such as a cot, isn't inspected.
  expect(withConfirmedSteps({ ...workSince(1, 100), flags: ['miniWork'] }).workStatus).toBe('done')

  pendingChanges.add({ ...done, body: { status: 'remove_dnd' }, about: 'work 3' })
  await vi.waitFor(() => expect(pendingChanges.pending).toEqual([]))
  const withSign = (since: number) => ({ ...workSince(3, since), workUnit: { roomStatus: 'dnd' } }) as WorkGroup
  expect(withConfirmedSteps(withSign(199)).workUnit.roomStatus).toBe('')
  // The "Do not disturb" sign may have been put up again during other work in the room.
  expect(withConfirmedSteps(withSign(200)).workUnit.roomStatus).toBe('dnd')

  respond.mockImplementation(() => Response.json({ success: false, error: 'Changed' }, { status: 409 }))
  pendingChanges.add(done)
  await vi.waitFor(() => expect(pendingChanges.rejectedChanges).toHaveLength(1))
  expect(states()[0]).toBe('in_progress')
})
