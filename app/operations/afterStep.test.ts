import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import type { WorkGroup } from '@api/operations/works/records.ts'
import { expect, it, vi } from 'vitest'
import { withTaken } from './afterStep.ts'

it('shows a room as the hotel has agreed to it, until it was read after that, or the hotel disagrees', async () => {
  const answer = vi.fn(() => Response.json({ success: true, since: 200 }))
  vi.stubGlobal('fetch', async () => answer())
  ajax.setUID(5)
  events.emit('loginComplete', { isCache: true })
  waitingChanges.start(async () => true)
  const done = { path: 'status', body: { status: 'done' }, title: 'Clean', about: 'work 1', isStep: true }
  waitingChanges.add(done)
  await vi.waitFor(() => expect(waitingChanges.waiting).toEqual([]))
  const read = (ID: number, since: number) =>
    ({ ID, since, workStatus: 'in_progress', routineType: 'housekeeping', workUnit: { roomStatus: '' } }) as WorkGroup
  const states = () => [read(1, 100), read(1, 200), read(2, 100)].map(withTaken).map(({ workStatus }) => workStatus)
  expect(states()).toEqual(['inspection_pending', 'in_progress', 'in_progress'])
  // Nobody inspects a cot.
  expect(withTaken({ ...read(1, 100), flags: ['miniWork'] }).workStatus).toBe('done')

  waitingChanges.add({ ...done, body: { status: 'remove_dnd' }, about: 'work 3' })
  await vi.waitFor(() => expect(waitingChanges.waiting).toEqual([]))
  const withSign = { ...read(3, 200), workUnit: { roomStatus: 'dnd' } } as WorkGroup
  expect(withTaken(withSign).workUnit.roomStatus).toBe('')
  // Where nobody is in the room, it may hang there again since, for another work.
  expect(withTaken({ ...withSign, workStatus: 'open' }).workUnit.roomStatus).toBe('dnd')

  answer.mockImplementation(() => Response.json({ success: false, error: 'Changed' }, { status: 409 }))
  waitingChanges.add(done)
  await vi.waitFor(() => expect(waitingChanges.refused).toHaveLength(1))
  expect(states()[0]).toBe('in_progress')
})
