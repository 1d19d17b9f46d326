/*
 * Plays a day of hotel work through steps, requests and direct database writes, then compares what
 * the database has stored about it. The first test freezes the date in a British summer, moves it
 * forward by hand, and restarts the server to have past days counted. Its later departures and
 * plans must leave the recorded history and planned counts as they were. The second test needs no
 * fixed date and sends one room through two rounds of inspection.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createApp } from '../../app.ts'
import { saveChecklist } from '../../checklists/checklists.ts'
import { dayOf, toUnixTime } from '../../core/time/localTime.ts'
import { createRoomTestHotel } from '../fixture.ts'
import { recordArrival, recordDeparture, type Stay } from '../pms/guests.ts'
import { invalidatePlans, todayIn } from './days.ts'
import { planDay } from '../planning/planDay.ts'

// Without this, the second test would still run in June 2027.
afterEach(() => void vi.useRealTimers())

/** Seaview in summer, where a day begins an hour before the UTC day. */
async function openSummer() {
  const today = dayOf({ year: 2027, month: 6, dayOfMonth: 23 })
  const at = (hours: number, day = today) => toUnixTime({ day, seconds: hours * 3600 }, 'Europe/London')
  // Only `Date` is faked, so timers and polling keep running. It has to be set before the hotel is
  // created, whose first assignments are expected at 7:00.
  vi.useFakeTimers({ toFake: ['Date'], now: at(7) * 1000 })
  const hotel = await createRoomTestHotel()
  const { app, db } = hotel
  return {
    ...hotel,
    at,
    goTo: (hours: number, day = today) => void vi.setSystemTime(at(hours, day) * 1000),
    /** Starts another server, and returns the totals of past days after it has counted them. */
    async daysAfterRestart() {
      const server = await createApp(app.settings)
      const days = () => db.all<{ day: number; checkins: number | null }>('SELECT * FROM quorlDays ORDER BY day')
      // Counting goes on after the start, so this waits until today is the only day without
      // `checkins`. That row is the last one, and is cut off below.
      await expect
        .poll(() => days().filter(({ checkins }) => checkins === null))
        .toMatchObject([{ day: todayIn(db, 1) }])
      await server.close()
      return days().slice(0, -1)
    },
  }
}

test('the totals of a day are kept, whatever happens to its guests, works and users later', async () => {
  const { db, today, at, goTo, rooms, leaving, ann, ben, enter, mine, step, call, daysAfterRestart } =
    await openSummer()
  const book = (unitID: number, arrival: number, departure: number): Stay => ({
    ID: db.insert('stays', { unitID, arrival, departure }),
    unitID,
  })
  const staying = book(rooms[2], today - 1, today + 2)
  recordArrival(db, staying, at(15, today - 1))

  const [early, late] = await mine(ben, 2)
  goTo(8)
  // The second "delay" is never taken back, so the room stays on "dnd" until its guest leaves at
  // 13:00, which adds the last "dndOver" event.
  for (const what of ['delay', 'remove_dnd', 'delay', 'in_progress', 'done']) await step(ben, early!, what)
  goTo(9)
  recordDeparture(db, leaving)
  await call(ann, 'work/passOnWork', { workID: late!.ID, userID: 4 })
  goTo(10)
  for (const what of ['in_progress', 'done']) await step(enter(4), late!, what)
  const inspection = (await mine(ann, 1)).find(({ previousWorkID }) => previousWorkID === late!.ID)
  await step(ann, inspection!, 'in_progress')
  await step(ann, inspection!, 'done')

  // The room was cleaned for a guest who stays, but now leaves.
  goTo(13)
  db.run('UPDATE stays SET departure = ? WHERE unitID = ?', today, rooms[0])
  recordDeparture(db, db.get<Stay>('SELECT * FROM stays WHERE unitID = ?', rooms[0])!)
  invalidatePlans(db, 1)
  planDay(db, 1, 'housekeeping', today)
  recordArrival(db, book(rooms[1], today, today + 1))

  // The new plan treats this guest as leaving, but the logged change must keep the condition from
  // when the cleaning started.
  const changes = db.all('SELECT newStatus, conditions FROM workChanges WHERE workID = ? AND userID = 2', early!.ID)
  expect(changes).toContainEqual({ newStatus: 'in_progress', conditions: 'stay' })
  expect(db.all('SELECT userID, createTime FROM workAssignments WHERE workID = ? ORDER BY ID', late!.ID)).toEqual([
    { userID: 2, createTime: at(7) },
    { userID: 4, createTime: at(9) },
  ])
  expect(db.all('SELECT event, createTime FROM roomEvents WHERE unitID = ? ORDER BY ID', rooms[0])).toEqual([
    ...['dnd', 'dndOver', 'dnd', 'clean'].map(event => ({ event, createTime: at(8) })),
    ...['left', 'dndOver'].map(event => ({ event, createTime: at(13) })),
  ])

  // 0:30 in London is still 23:30 UTC on the day before, so `today` is over only if days are
  // counted in local time.
  goTo(0.5, today + 1)
  // Guests left at 9:00 and 13:00, which makes two checkouts. `stayoversToClean` remains 2
  // although one of these guests was planned to stay, since planned counts are stored once.
  const day = {
    quorlID: 1,
    day: today,
    rooms: 3,
    checkins: 1,
    stayovers: 1,
    checkouts: 2,
    cleanRooms: 2,
    inspectedRooms: 1,
    checkoutsToClean: 1,
    stayoversToClean: 2,
    previousToClean: 0,
    checkoutsToInspect: 1,
    stayoversToInspect: 2,
    previousToInspect: 0,
  }
  expect(await daysAfterRestart()).toEqual([day])
  // The reservation system reports a departure late, and then nobody uses the app for days.
  recordDeparture(db, staying, at(23))
  goTo(9, today + 4)
  // The late departure turns the one stayover into a third checkout, while the planned counts
  // stay. A day without stored planned counts has null there, not 0.
  expect(await daysAfterRestart()).toMatchObject([
    { ...day, stayovers: 0, checkouts: 3 },
    { day: today + 1, rooms: 3, stayovers: 1, checkouts: 0, checkoutsToClean: 1, previousToClean: 1 },
    { day: today + 2, rooms: 3, checkoutsToClean: null },
    { day: today + 3 },
  ])
})

test('the result of an inspection is kept when the room is inspected again', async () => {
  const { db, ann, ben, mine, step, call, inspection } = await createRoomTestHotel()
  const [room] = await mine(ben, 2)
  const quest = { questType: 'quest', quest: 'Bath', response: 'none' } as const
  const checklist = saveChecklist(db, 1, null, { quests: [quest, quest], mode: 'alone' })
  db.run(
    'UPDATE workEntries SET checklistID = ? WHERE workID IN (SELECT ID FROM works WHERE routineID = ?)',
    checklist.ID,
    inspection,
  )
  await step(ben, room!, 'in_progress')
  await step(ben, room!, 'done')
  const [inspectionWork] = await mine(ann, 1)
  const entry = db.get<{ ID: number }>('SELECT ID FROM workEntries WHERE workID = ?', Number(inspectionWork!.ID))!
  const answer = async (state: string, more: object) => {
    // The names are shifted here: `workGroupID` takes the ID of the work, and `workID` that of its
    // entry.
    const item = { workGroupID: inspectionWork!.ID, workID: entry.ID, labelID: null }
    const questID = checklist.quests[0]!.ID
    const response = await call(ann, 'checklists/respond', { checklistID: checklist.ID, questID, state, item, ...more })
    return response.changes.new[0]
  }
  const formerResponse = await answer('problem', { comment: 'Hair' })
  // The rework is requested on the cleaning, not on the inspection, and ends the first round with
  // one problem.
  await step(ann, room!, 'rework', { result: '<p>Hair</p>' })
  await step(ben, room!, 'in_progress')
  await step(ben, room!, 'done')
  await answer('done', { formerResponse })
  await step(ann, inspectionWork!, 'done')
  // The second answer replaces the first, but the first result must still show the problem. Each
  // row adds up to 1, as the other quest is never answered.
  expect(db.all('SELECT done, problem FROM inspectionResults ORDER BY ID')).toEqual([
    { done: 0, problem: 1 },
    { done: 1, problem: 0 },
  ])
})
