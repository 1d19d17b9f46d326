import { expect, test } from 'vitest'
import { secondsPerDay, unixNow } from '../../core/time/time.ts'
import { createRoomTestHotel } from '../fixture.ts'
import { todayIn } from '../works/days.ts'
import { planDay } from './planDay.ts'

test('a server whose clock is behind does not start a past day, and rooms keep their state', async () => {
  const { db } = await createRoomTestHotel()
  const rooms = () => db.all('SELECT name, frontOfficeStatus, housekeepingStatus FROM workUnits')
  expect(planDay(db, 1, 'housekeeping', todayIn(db, 1))).toBe(true)
  db.run("UPDATE workUnits SET housekeepingStatus = 'clean'")
  const before = rooms()
  const now = unixNow() - 30 * secondsPerDay
  expect(planDay(db, 1, 'housekeeping', todayIn(db, 1) - 30, { now })).toBe(false)
  expect(rooms()).toEqual(before)
})
