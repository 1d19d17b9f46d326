/*
 * Deletes a weekly appointment with a stubbed server and dialog, then checks which of its dates
 * count as deleted.
 */
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { CalendarEvent } from '@api/tasks/calendar.ts'
import { expect, test, vi } from 'vitest'
import { deleteAppointment, isDeleted } from './deleteAppointment.ts'

test('deleted appointments are hidden, but not those that are planned again on the same dates', async () => {
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json({ success: true })))
  vi.spyOn(confirmModal, 'ask').mockResolvedValue('future')
  // One hour ahead, so that both dates lie in the future and the answer 'future' covers them.
  const startTime = Date.now() / 1000 + 3600
  const first = { taskID: 1, dayID: 20270118, eventID: 11 }
  const second = { taskID: 1, dayID: 20270125, eventID: 12 }
  const repeats = [
    { ...first, date: startTime },
    { ...second, date: startTime + 7 * 86_400 },
  ]
  const series = { ...first, startTime, repeats } as unknown as CalendarEvent

  expect(await deleteAppointment(series)).toBe(true)
  expect([first, second].map(isDeleted)).toEqual([true, true])
  // Same task and day, but a new eventID makes it another appointment.
  expect(isDeleted({ ...second, eventID: 99 })).toBe(false)
})
