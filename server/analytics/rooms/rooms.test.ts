import { afterEach, expect, test, vi } from 'vitest'
import { saveChecklist } from '../../checklists/checklists.ts'
import { grantAccess } from '../../core/org/memberRights.ts'
import { dateOf, dayOf, toUnixTime } from '../../core/time/localTime.ts'
import { changeRoom } from '../../operations/works/changeRoom.ts'
import { createRoomTestHotel } from '../../operations/fixture.ts'
import { assignWork } from '../../operations/works/assignWork.ts'
import { minutesOf, worksBetween } from '../../operations/documents/pastWorks.ts'
import { recordArrival, recordDeparture } from '../../operations/pms/guests.ts'
import { invalidatePlans } from '../../operations/works/days.ts'
import { planDay, planToday } from '../../operations/planning/planDay.ts'
import { readUnits } from '../../operations/works/rows.ts'
import { metricsByUser, metricsByQuorl } from '../metrics.ts'
import { sumNextDay } from './sumNextDay.ts'
import { roomMetricTable } from './roomMetricTable.ts'

afterEach(() => void vi.useRealTimers())

/** One minute in seconds. */
const min = 60

/**
 * Expected metrics: of the hotel in the evening, of Ben, who cleans, and of the hotel when all events of the day are
 * known.
 */
const expectedMetrics: Record<string, [evening: number, ben: number | undefined, inTheEnd: number]> = {
  numTotalRooms: [3, undefined, 3],
  numCheckout: [1, undefined, 1],
  numStay: [2, undefined, 2],
  numCheckin: [0, undefined, 1],
  numCleanRooms: [2, undefined, 2],
  numInspectedRooms: [2, undefined, 2],
  numCleaners: [1, 1, 1],
  numInspectors: [1, 0, 1],

  qv_total_work: [3, 3, 3],
  qv_sumAssignedWorks: [3, 3, 3],
  qv_countDone: [2, 2, 3],
  qv_countNotDone: [1, 1, 0],
  qv_countDelay: [1, 1, 0],
  qv_countReworks: [1, 1, 1],
  qv_numWorkers_assignedWork: [1, 1, 1],
  qv_checkoutWork_count_planned: [1, undefined, 1],
  qv_stayWork_count_planned: [2, undefined, 2],
  qv_previousDayWork_count_planned: [0, undefined, 0],
  qv_routineDetails_sum_planned: [3, undefined, 3],
  qv_checkoutWork_count_assigned: [1, 1, 1],
  qv_stayWork_count_assigned: [2, 2, 2],
  qv_previousDayWork_count_assigned: [0, 0, 0],
  qv_routineDetails_sum_assigned: [3, 3, 3],
  qv_checkoutWork_count_done: [1, 1, 1],
  qv_stayWork_count_done: [1, 1, 2],
  qv_previousDayWork_count_done: [0, 0, 0],
  qv_dndWork_count_done: [1, 1, 0],
  qv_routineDetails_sum_done: [3, 3, 3],
  // Time spent cleaning. 101: 8:00 to 8:10, 8:40 to 8:50 and 10:10 to 10:15. 102: 9:15 to 9:45. 103: 23:50 to 0:10.
  qv_totalTime_in_progress: [55 * min, 55 * min, 75 * min],
  qv_total_in_progress: [2, 2, 3],
  qv_avgTime_sum_in_progress: [55 * min, 55 * min, 75 * min],
  qv_avgTime_count_in_progress: [2, 2, 3],
  qv_avgTime_checkout_sum_in_progress: [30 * min, 30 * min, 30 * min],
  qv_avgTime_checkout_count_in_progress: [1, 1, 1],
  qv_avgTime_stay_sum_in_progress: [25 * min, 25 * min, 45 * min],
  qv_avgTime_stay_count_in_progress: [1, 1, 2],
  // Time between rooms: 8:50 to 9:15 minus a break of 10 minutes, and 9:45 to 10:10 minus a break of 20 minutes. Gaps
  // of more than two hours don't count.
  qv_sumTimeBetweenRooms: [20 * min, 20 * min, 20 * min],
  qv_countTimeBetweenRooms: [2, 2, 2],
  // The guest left at 9:00, and the cleaning began at 9:15.
  qv_avgTime_checkout_sum_open: [15 * min, 15 * min, 15 * min],
  qv_avgTime_checkout_count_open: [1, 1, 1],
  // Counted from 8:00, when Ben's day began, until 10:15, 9:45 and 24:10.
  qv_avgTime_fromAssignmentToDone_sum: [240 * min, 240 * min, 1210 * min],
  qv_avgTime_fromAssignmentToDone_count: [2, 2, 3],

  insp_total_work: [3, 0, 3],
  insp_sumAssignedWorks: [3, 0, 3],
  insp_countDone: [2, 0, 2],
  insp_countNotDone: [1, 0, 1],
  insp_countDelay: [0, 0, 0],
  insp_numWorkers_assignedWork: [1, 0, 1],
  insp_checkoutWork_count_planned: [1, undefined, 1],
  insp_stayWork_count_planned: [2, undefined, 2],
  insp_previousDayWork_count_planned: [0, undefined, 0],
  insp_routineDetails_sum_planned: [3, undefined, 3],
  insp_checkoutWork_count_assigned: [1, 0, 1],
  insp_stayWork_count_assigned: [2, 0, 2],
  insp_previousDayWork_count_assigned: [0, 0, 0],
  insp_routineDetails_sum_assigned: [3, 0, 3],
  insp_checkoutWork_count_done: [1, 0, 1],
  insp_stayWork_count_done: [1, 0, 1],
  insp_previousDayWork_count_done: [0, 0, 0],
  insp_dndWork_count_done: [0, 0, 0],
  insp_routineDetails_sum_done: [2, 0, 2],
  // Time spent inspecting. 101: 10:00 to 10:05 and 10:20 to 10:25. 102: 10:30 to 10:40.
  insp_totalTime_in_progress: [20 * min, 0, 20 * min],
  insp_total_in_progress: [2, 0, 2],
  insp_avgTime_sum_in_progress: [20 * min, 0, 20 * min],
  insp_avgTime_count_in_progress: [2, 0, 2],
  insp_avgTime_checkout_sum_in_progress: [10 * min, 0, 10 * min],
  insp_avgTime_checkout_count_in_progress: [1, 0, 1],
  insp_avgTime_stay_sum_in_progress: [10 * min, 0, 10 * min],
  insp_avgTime_stay_count_in_progress: [1, 0, 1],
  insp_sumTimeBetweenRooms: [5 * min, 0, 5 * min],
  insp_countTimeBetweenRooms: [1, 0, 1],
  // Waiting for the inspection: 101 from 8:50 to 10:00, and 102 from 9:45 to 10:30.
  insp_totalTime_open: [115 * min, 0, 115 * min],
  insp_total_open: [2, 0, 2],
  ...Object.fromEntries(
    [0, 10, 20, 30, 40, 60, 70, 80, 90].map(step => [`insp_AccuracyRate_${step}`, [0, undefined, 0]]),
  ),
  insp_AccuracyRate_50: [1, undefined, 1],
  insp_AccuracyRate_100: [1, undefined, 1],

  // Each cleaning and each inspection has five credits, and the cot adds two.
  credits_allWork_sum: [32, 17, 32],
  credits_completedWork_sum: [22, 12, 27],
  credits_checkout_sum: [10, 5, 10],
  credits_stay_sum: [22, 12, 22],
  credits_dnd_sum: [5, 5, 0],
  'label_Baby cot_credits_sum': [2, 2, 2],
}

test('calculates all metrics of a day', async () => {
  // Daylight saving time ends on this day.
  const today = dayOf({ year: 2027, month: 10, dayOfMonth: 31 })
  const at = (hours: number, minutes = 0, day = today) =>
    toUnixTime({ day, seconds: hours * 3600 + minutes * 60 }, 'Europe/London')
  vi.useFakeTimers({ toFake: ['Date'], now: at(7) * 1000 })
  const { db, rooms, leaving, ann, ben, cleaning, inspection, step, call } = await createRoomTestHotel()
  const clock = (hours: number, minutes = 0, day = today) => void vi.setSystemTime(at(hours, minutes, day) * 1000)
  const book = (unitID: number, arrival: number, departure: number) => ({
    ID: db.insert('stays', { unitID, arrival, departure }),
    unitID,
  })
  recordArrival(db, book(rooms[2], today - 1, today + 2), at(15, 0, today - 1))
  invalidatePlans(db, 1)
  planDay(db, 1, 'housekeeping', today)

  const workIn = (room: number, routineID: number) =>
    db.get<{ ID: number }>('SELECT ID FROM works WHERE unitID = ? AND routineID = ?', rooms[room]!, routineID)!
  const [first, second, third] = [0, 1, 2].map(room => workIn(room, cleaning))
  const [firstInspection, secondInspection] = [0, 1].map(room => workIn(room, inspection))
  const quest = { questType: 'quest', quest: 'Bath', response: 'none' } as const
  const checklist = saveChecklist(db, 1, null, { quests: [quest, quest], mode: 'alone' })
  const entryOf = ({ ID }: { ID: number }) => db.get<{ ID: number }>('SELECT ID FROM workEntries WHERE workID = ?', ID)!
  for (const work of [firstInspection!, secondInspection!])
    db.update('workEntries', entryOf(work).ID, { checklistID: checklist.ID })
  const answer = (work: { ID: number }, states: string[]) =>
    Promise.all(
      states.map((state, at) =>
        call(ann, 'checklists/respond', {
          checklistID: checklist.ID,
          questID: checklist.quests[at]!.ID,
          state,
          item: { workGroupID: work.ID, workID: entryOf(work).ID, labelID: null },
          ...(state === 'problem' && { comment: 'Hair' }),
        }),
      ),
    )
  const labelID = db.insert('workLabels', {
    quorlID: 1,
    flavour: 'housekeeping',
    name: 'Baby cot',
    color: '',
    activationStatus: 'activated',
  })
  db.insert('labelsOfEntries', { entryID: entryOf(first!).ID, labelID, credits: 2, choice: 'on' })
  db.run('UPDATE works SET credits = 7 WHERE ID = ?', first!.ID)

  const applySteps = async (who: object, work: { ID: number } | undefined, steps: [number, number, string][]) => {
    for (const [hours, minutes, what] of steps) {
      clock(hours, minutes)
      expect(await step(who, work!, what)).toMatchObject({ success: true })
    }
  }
  await applySteps(ben, first, [
    [8, 0, 'in_progress'],
    [8, 10, 'paused'],
    [8, 40, 'in_progress'],
    [8, 50, 'done'],
  ])
  db.insert('workTimes', { userID: 2, type: 'pause', startTime: at(8, 52), endTime: at(9, 2) })
  recordDeparture(db, leaving, at(9))
  await applySteps(ben, second, [
    [9, 15, 'in_progress'],
    [9, 45, 'done'],
  ])
  db.insert('workTimes', { userID: 2, type: 'pause', startTime: at(9, 50), endTime: at(10, 10) })
  await applySteps(ann, firstInspection, [[10, 0, 'in_progress']])
  await answer(firstInspection!, ['done', 'problem'])
  await applySteps(ann, first, [[10, 5, 'rework']])
  await applySteps(ben, first, [
    [10, 10, 'in_progress'],
    [10, 15, 'done'],
  ])
  await applySteps(ann, firstInspection, [
    [10, 20, 'in_progress'],
    [10, 25, 'done'],
  ])
  await applySteps(ann, secondInspection, [[10, 30, 'in_progress']])
  await answer(secondInspection!, ['done', 'done'])
  await applySteps(ann, secondInspection, [[10, 40, 'done']])
  await applySteps(ben, third, [[11, 0, 'delay']])

  const keys = Object.keys(expectedMetrics)
  expect(Object.keys(roomMetricTable).filter(key => !keys.includes(key))).toEqual([])
  const span = { first: today, last: today }
  const ofHotel = async () => (await metricsByQuorl(db, keys, [1, 2], span)).get(1)
  const column = (which: 0 | 1 | 2) =>
    Object.fromEntries(
      keys.flatMap(key => (expectedMetrics[key]![which] === undefined ? [] : [[key, expectedMetrics[key]![which]]])),
    )
  expect(await ofHotel()).toEqual(column(0))
  expect((await metricsByUser(db, keys, 1, span)).get(2)).toEqual(column(1))

  // A guest wakes up late, and the room is finished after midnight. The last arrival is entered only the next morning.
  await applySteps(ben, third, [
    [23, 40, 'remove_dnd'],
    [23, 50, 'in_progress'],
  ])
  clock(0, 5, today + 1)
  while (planToday(db) || sumNextDay(db));
  expect(await ofHotel()).toMatchObject({ qv_countDone: 2, qv_countNotDone: 1, numCheckin: 0 })
  clock(0, 10, today + 1)
  await step(ben, third!, 'done')
  recordArrival(db, book(rooms[1], today, today + 1), at(23, 30))
  while (sumNextDay(db));
  expect(await ofHotel()).toEqual(column(2))
  // Reports about single rooms contain the same cleaning times as these metrics.
  const { value } = await worksBetween(db, 1, 'housekeeping', today, today).next()
  const cleanings = value!.works.filter(({ routineType }) => routineType === 'housekeeping')
  expect(cleanings.map(minutesOf)).toEqual([25, 30, 20])
})

test('deactivating rooms does not change the metrics of past days, but deleting their work items does', async () => {
  const today = dayOf({ year: 2027, month: 6, dayOfMonth: 1 })
  const at = (day: number, hours: number) => toUnixTime({ day, seconds: hours * 3600 }, 'Europe/London')
  vi.useFakeTimers({ toFake: ['Date'], now: at(today, 7) * 1000 })
  const { db, rooms, leaving } = await createRoomTestHotel()
  const keys = ['numTotalRooms', 'numCheckout', 'numStay', 'numCheckin', 'qv_total_work']
  const sum = async () => {
    while (planToday(db) || sumNextDay(db));
    return (await metricsByQuorl(db, keys, [1], { first: today, last: today })).get(1)
  }
  planToday(db)
  recordDeparture(db, leaving, at(today, 9))
  vi.setSystemTime(at(today + 1, 1) * 1000)
  const counted = { numTotalRooms: 3, numCheckout: 1, numStay: 1, numCheckin: 0, qv_total_work: 2 }
  expect(await sum()).toEqual(counted)

  recordDeparture(
    db,
    db.get<typeof leaving>('SELECT ID, unitID FROM stays WHERE unitID = ?', rooms[0])!,
    at(today + 1, 10),
  )
  db.run('UPDATE workUnits SET isActive = 0 WHERE ID IN (?, ?)', rooms[0], rooms[1])
  recordArrival(
    db,
    { ID: db.insert('stays', { unitID: rooms[2], arrival: today, departure: today + 1 }), unitID: rooms[2] },
    at(today, 22),
  )
  expect(await sum()).toEqual({ ...counted, numCheckin: 1 })

  db.run('DELETE FROM works WHERE unitID = ?', rooms[0])
  expect(await sum()).toMatchObject({ qv_total_work: 1 })
})

test('a room still counts as cleaned when its guest leaves, but not when the cleaning is reopened', async () => {
  const { today, db, rooms, ann, ben, cleaning, inspection, step } = await createRoomTestHotel()
  planToday(db)
  const cleaned = async () =>
    (await metricsByQuorl(db, ['numCleanRooms', 'numInspectedRooms'], [1], { first: today, last: today })).get(1)
  const workOf = (routineID: number) =>
    db.get<{ ID: number }>('SELECT ID FROM works WHERE unitID = ? AND routineID = ?', rooms[0], routineID)!
  await step(ben, workOf(cleaning), 'done')
  await step(ann, workOf(inspection), 'done')
  expect(await cleaned()).toEqual({ numCleanRooms: 1, numInspectedRooms: 1 })
  await step(ann, workOf(inspection), 'open')
  expect(await cleaned()).toEqual({ numCleanRooms: 1, numInspectedRooms: 0 })
  await step(ben, workOf(cleaning), 'open')
  expect(await cleaned()).toEqual({ numCleanRooms: 0, numInspectedRooms: 0 })
  await step(ben, workOf(cleaning), 'done')
  recordDeparture(
    db,
    db.get<{ ID: number; unitID: number }>('SELECT ID, unitID FROM stays WHERE unitID = ?', rooms[0])!,
  )
  expect(await cleaned()).toMatchObject({ numCleanRooms: 1 })
})

test('inspecting a room the next day does not count as cleaning it again', async () => {
  const { today, db, rooms } = await createRoomTestHotel()
  planToday(db)
  const yesterday = toUnixTime({ day: today, seconds: -9 * 3600 }, 'Europe/London')
  const room = () => readUnits(db, [rooms[0]])[0]!
  changeRoom(db, room(), { housekeepingStatus: 'clean' }, yesterday)
  changeRoom(db, room(), { housekeepingStatus: 'inspected' })
  const keys = ['numCleanRooms', 'numInspectedRooms']
  const metrics = await metricsByQuorl(db, keys, [1], { first: today, last: today })
  expect(metrics.get(1)).toEqual({ numCleanRooms: 0, numInspectedRooms: 1 })
})

test('returns the progress of rooms, and how long users worked on them', async () => {
  const { today, ann, ben, cem, cleaning, db, mine, step, call } = await createRoomTestHotel()
  const [room] = await mine(ben, 2)
  await step(ben, room!, 'in_progress')
  await step(ben, room!, 'done')
  db.run(
    `UPDATE workChanges SET createTime = (SELECT max(createTime) FROM workChanges) - 600 WHERE newStatus = 'in_progress'`,
  )
  assignWork(
    db,
    db.get<{ ID: number }>('SELECT ID FROM works WHERE routineID = ? AND status = ?', cleaning, 'waiting')!.ID,
    null,
  )

  const midnight = toUnixTime({ day: today, seconds: 0 }, 'Europe/London')
  const asked = { quorlID: 1, routineType: 'housekeeping' }
  const works = { ...asked, day: midnight, userID: null }
  const result = [
    { workStatus: 'inspection_pending', vacant: 0, occupied: 1 },
    { workStatus: 'unassigned', vacant: 0, occupied: 1 },
  ]
  expect(await call(ann, 'work/statistics', works)).toMatchObject({ result })
  // Rooms that nobody inspects don't count as inspected, either.
  db.run('DELETE FROM works WHERE previousID IS NOT NULL')
  db.run("UPDATE works SET status = 'done' WHERE status = 'inspection_pending'")
  expect(await call(ann, 'work/statistics', works)).toMatchObject({ result })
  expect(await call(ann, 'work/statistics', { ...works, userID: 2 })).toMatchObject({ result: [{ occupied: 1 }] })
  expect(await call(ann, 'workUnit/statistics', { quorlID: 1 })).toMatchObject({
    result: [
      {
        overallCount: 3,
        occupied_statusCount_clean: 1,
        occupied_statusCount_dirty: 1,
        vacant_statusCount_inspected: 1,
      },
    ],
  })
  const durations = { ...asked, startDate: midnight, groupBy: 'year' }
  expect(await call(ann, 'workTimeStatistics', durations)).toMatchObject({
    statusStatistics: [{ statusDate: String(dateOf(today).year), diff: 600 }],
  })
  for (const [path, body] of Object.entries({
    'work/statistics': works,
    'workUnit/statistics': { quorlID: 1 },
    workTimeStatistics: durations,
  })) {
    for (const unauthorized of [ben, cem])
      expect(await call(unauthorized, path, body)).not.toHaveProperty('success', true)
  }

  // A permission for maintenance gives no access to metrics of housekeeping.
  grantAccess(db, 1, null, { ppm: ['readOther'] })
  expect(await call(ben, 'workTimeStatistics', durations)).toMatchObject({ success: true, statusStatistics: [] })
})
