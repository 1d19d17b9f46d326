import { expect, test, vi } from 'vitest'
import { effectScope, ref, shallowRef } from 'vue'
import type { HotelDay } from '../useHotelDay.ts'
import type { LoadedDay } from './overviewMemory.ts'
import { useDay } from './useDay.ts'

test('rooms are updated even if the activity of the users cannot be loaded', async () => {
  let workList = [{ ID: 1 }]
  let hasActivity = true
  vi.stubGlobal('fetch', async (url: string) => {
    const isActivity = /workStatusChange|workTimeAll/.test(url)
    if (isActivity && !hasActivity) return new Response('', { status: 500 })
    return Response.json({ success: true, workList, workStatusChanges: [], result: {} })
  })
  const hotelDay = { flavour: 'housekeeping', day: ref(20_000), quorlID: ref(1) } as unknown as HotelDay
  const answers = shallowRef<LoadedDay>()
  const scope = effectScope()
  const { failed, reload } = scope.run(() => useDay(hotelDay, ref('cleaning'), answers))!
  await vi.waitFor(() => expect(answers.value?.workList).toEqual([{ ID: 1 }]))

  workList = [{ ID: 2 }]
  hasActivity = false
  await reload()
  expect(failed.value).toBeDefined()
  expect(answers.value?.workList).toEqual([{ ID: 2 }])
  scope.stop()
})
