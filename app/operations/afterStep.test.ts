import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { expect, it, vi } from 'vitest'
import { withTaken } from './afterStep.ts'

it('applies confirmed steps until the work is loaded again, or a later step is rejected', async () => {
  const respond = vi.fn(() => Response.json({ success: true, since: 200 }))
  vi.stubGlobal('fetch', async () => respond())
  ajax.setUID(5)
  events.emit('loginComplete', { isCache: true })
  waitingChanges.start(async () => true)
  const done = { path: 'status', body: { status: 'done' }, title: 'Clean', about: 'work 1', isStep: true }
  waitingChanges.add(done)
  await vi.waitFor(() => expect(waitingChanges.waiting).toEqual([]))
  const workSince = (ID: number, since: number) =>
    ({ ID, since, workStatus: 'in_progress', routineType: 'housekeeping', workUnit: { roomStatus: '' } }) as WorkGroup
  const states = () =>
    [workSince(1, 100), workSince(1, 200), workSince(2, 100)].map(withTaken).map(({ workStatus }) => workStatus)
  expect(states()).toEqual(['inspection_pending', 'in_progress', 'in_progress'])
  // An extra task, such as a cot, isn't inspected.
  expect(withTaken({ ...workSince(1, 100), flags: ['miniWork'] }).workStatus).toBe('done')

  waitingChanges.add({ ...done, body: { status: 'remove_dnd' }, about: 'work 3' })
  await vi.waitFor(() => expect(waitingChanges.waiting).toEqual([]))
  const withSign = { ...workSince(3, 200), workUnit: { roomStatus: 'dnd' } } as WorkGroup
  expect(withTaken(withSign).workUnit.roomStatus).toBe('')
  // If nobody works in the room, the sign may have been put up again since, in the course of other work there.
  expect(withTaken({ ...withSign, workStatus: 'open' }).workUnit.roomStatus).toBe('dnd')

  respond.mockImplementation(() => Response.json({ success: false, error: 'Changed' }, { status: 409 }))
  waitingChanges.add(done)
  await vi.waitFor(() => expect(waitingChanges.refused).toHaveLength(1))
  expect(states()[0]).toBe('in_progress')
})
