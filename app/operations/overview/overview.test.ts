import type { WorkGroup } from '@api/operations/works/records.ts'
import type { WorkUnit } from '@api/operations/works/rooms.ts'
import { expect, test } from 'vitest'
import { ref, shallowRef } from 'vue'
import type { HotelDay } from '../useHotelDay.ts'
import { buildDay, roomFilter, type DayAnswers, type DayContext } from './dayModel.ts'
import { countOf, type RoomState } from './states/statusCounts.ts'
import { ringOrder, segmentsOf, type SegmentOptions } from './states/statusSegments.ts'
import { timelineOf } from './timeline/timeline.ts'
import { useRoomSelection } from './useRoomSelection.ts'

const context: DayContext = {
  flavour: 'housekeeping',
  routineIDs: [1, 2],
  inspects: true,
  assignsAhead: true,
  showUnassigned: true,
  ahead: 0,
  settings: {},
  nameOf: ({ name, objID }) => name || `place ${objID}`,
}
const nothing: DayAnswers = {
  workSections: [],
  workList: [],
  workUnits: [],
  settingGroups: [],
  workStatusChanges: [],
  workTimes: {},
}

const unit = (ID: number, more: Partial<WorkUnit> = {}): WorkUnit => ({
  ID,
  objID: ID,
  type: 'location',
  name: String(ID),
  roomType: 'room',
  sectionID: 0,
  activationStatus: 'activated',
  housekeepingStatus: 'dirty',
  frontOfficeStatus: 'vacant',
  roomStatus: '',
  ...more,
})
const routines = { housekeeping: 1, inspection: 2, guestService: 3 }
let lastID = 0
const work = (type: keyof typeof routines, room: WorkUnit, more: Partial<WorkGroup> = {}) =>
  ({
    ID: ++lastID,
    userID: 7,
    routineID: routines[type],
    routineType: type,
    workStatus: 'open',
    unitID: room.ID,
    workUnit: room,
    works: {},
    ...more,
  }) as WorkGroup
const build = (answers: Partial<DayAnswers>, more: Partial<DayContext> = {}) =>
  buildDay({ ...nothing, ...answers }, { ...context, ...more })

test('counts each room once, in the state by which it is filtered', () => {
  const room = unit(101)
  const closed = unit(101, { frontOfficeStatus: 'out_of_order' })
  const cases: [string, WorkGroup[], RoomState, Partial<DayContext>?, WorkUnit?][] = [
    ['waits for its guest to leave', [work('housekeeping', room, { workStatus: 'waiting' })], 'dirty'],
    ['unassigned', [work('housekeeping', room, { userID: 0 })], 'unassigned'],
    ['work is not assigned in advance', [work('housekeeping', room, { userID: 0 })], 'dirty', { assignsAhead: false }],
    ['was sent back', [work('housekeeping', room, { workStatus: 'rework' })], 'pickup'],
    [
      'the inspection comes first in the response',
      [work('inspection', room), work('housekeeping', room, { workStatus: 'inspection_pending' })],
      'clean',
    ],
    [
      'cleaned and inspected',
      [work('housekeeping', room, { workStatus: 'done' }), work('inspection', room, { workStatus: 'done' })],
      'cleanInspected',
    ],
    ['this room is not inspected', [work('housekeeping', room, { workStatus: 'done', isUninspected: true })], 'clean'],
    [
      'the hotel has no inspections',
      [work('housekeeping', room, { workStatus: 'done' })],
      'clean',
      { inspects: false },
    ],
    [
      'another routine has work there',
      [work('housekeeping', room, { workStatus: 'done' }), work('guestService', room)],
      'cleanInspected',
    ],
    ['nothing to do', [], 'clean', {}, unit(101, { housekeepingStatus: 'clean' })],
    ['closed by the front desk', [], 'outOfOrder', {}, closed],
    ['closed while there was work', [work('housekeeping', closed)], 'outOfOrder', {}, closed],
    ['was closed on that day', [work('housekeeping', room, { workStatus: 'inactive' })], 'outOfService', { ahead: -1 }],
    [
      'was closed after that day',
      [work('housekeeping', closed, { workStatus: 'done' })],
      'cleanInspected',
      { ahead: -1 },
      closed,
    ],
  ]
  for (const [what, workList, state, more, known = room] of cases) {
    const { rooms, stats } = build({ workList, workUnits: [known] }, more)
    expect([what, rooms.length, stats.overallCount, countOf(stats, state)]).toEqual([what, 1, 1, 1])
    const filter = { search: '', settingGroup: '', frontOfficeStatus: '', states: [state] }
    expect(rooms.filter(roomFilter(filter, [])!)).toHaveLength(1)
  }
})

test('includes rooms without work today, and on future days that are planned', () => {
  const [busy, idle] = [unit(101), unit(102)]
  const workList = [work('housekeeping', busy, { workStatus: 'done' })]
  const count = (ahead: number, works = workList) =>
    build({ workList: works, workUnits: [busy, idle] }, { ahead }).rooms.length
  expect([count(0), count(1), count(-1)]).toEqual([2, 2, 1])
  expect([count(0, []), count(1, []), count(-1, [])]).toEqual([2, 0, 0])
})

test('groups rooms by section and work by user, and lists unassigned work separately', () => {
  const rooms = [
    unit(10, { sectionID: 1 }),
    unit(9, { sectionID: 1 }),
    unit(11, { name: '' }),
    unit(12, { activationStatus: 'deactivated' }),
  ]
  const [ten, nine, eleven] = rooms as [WorkUnit, WorkUnit, WorkUnit]
  const day = build({
    workSections: [{ ID: 1, name: 'Floor 1' }],
    workUnits: rooms,
    workList: [
      work('housekeeping', ten, { workStatus: 'inspection_pending' }),
      work('housekeeping', nine, { workStatus: 'in_progress' }),
      work('inspection', nine, { userID: 0, workStatus: 'waiting' }),
      work('housekeeping', eleven, { userID: 0 }),
      work('guestService', ten, { userID: 8 }),
    ],
  })
  expect(
    day.sections.map(({ name, rooms, remaining: left }) => [name, rooms.map(({ workName }) => workName), left]),
  ).toEqual([
    ['Floor 1', ['9', '10'], 1],
    ['', ['place 11'], 1],
  ])
  const [{ users, unassignedWork }] = day.people as [(typeof day.people)[0]]
  expect(unassignedWork.map(({ workName }) => workName)).toEqual(['place 11'])
  expect(users.map(({ userID, remaining: left, current }) => [userID, left, current?.unitID])).toEqual([[7, 1, 9]])
})

test('counts maintenance by work items, and groups it by recipients, with the default ones first', () => {
  const boiler = unit(1, { type: 'asset' })
  const task = (ID: number, recipients: object[]) => ({
    tasks: [{ ID, name: `Task ${ID}`, superSettingGroupID: ID, taskFor: ID === 1 ? 'assets' : 'guestRooms' }],
    works: { commonArea: { workSetting: { settingGroup: { options: {}, recipients } } } },
  })
  const day = build(
    {
      workList: [
        work('housekeeping', boiler, task(1, [{ ID: 4 }, { ID: 3, meta: {} }]) as never),
        work('housekeeping', boiler, task(2, []) as never),
      ],
    },
    { flavour: 'ppm', settings: { preAssignment: true, defaultTaskRecipients: ['u_9'] } },
  )
  expect(day.stats.overallCount).toBe(2)
  expect(day.tasks.map(({ name }) => name)).toEqual(['Task 2', 'Task 1'])
  expect(day.people.map(({ key }) => key)).toEqual(['u_9', 'g_3;u_4'])
})

test('the chart includes every state that occurs', () => {
  const config = {
    inspects: true,
    colors: {},
    translateWorkStatusToText: ({ workStatus }: { workStatus?: string }) => workStatus ?? '',
  }
  const stats = {
    statusCount_dirty: 3,
    vacant_statusCount_dirty: 1,
    occupied_statusCount_dirty: 2,
    statusCount_pickup: 1,
    statusCount_clean: 2,
    statusCount_cleanInspected: 4,
    outOfOrder: 1,
  }
  const shown = (options: SegmentOptions, inspects = true) =>
    segmentsOf(stats, { ...config, inspects }, options).map(({ label, value }) => `${value} ${label}`)
  expect(shown({ splitDirtyPickup: true })).toEqual([
    '3 open / in_progress',
    '1 rework',
    '2 inspection_pending',
    '4 done',
    '1 Out of order',
  ])
  expect(shown({})[0]).toBe('4 open / in_progress')
  expect(shown({ chosen: 'Out of service' }).at(-1)).toBe('0 Out of service')
  expect(shown({}, false)).toContain('6 inspection_pending')
  expect(shown({ routineType: 'maintenance' })).toEqual(['4 Open / in progress', '6 Done', '1 Out of order'])
  expect(shown({ splitOccupiedVacant: true }).slice(0, 2)).toEqual([
    '1 Vacant & open / in_progress',
    '2 Occupied & open / in_progress',
  ])
  expect(ringOrder(segmentsOf(stats, config)).at(-1)?.label).toBe('Out of order')
})

test('the timeline has a bar for each period of work, on an axis of whole hours', () => {
  const at = (time: string) => new Date(`2026-03-05T${time}:00`).getTime() / 1000
  const changes = (text: string) =>
    text.split(', ').map(one => {
      const [time, newStatus] = one.split(' ') as [string, 'done']
      return {
        createTime: at(time),
        newStatus,
        unitID: 1,
        unitName: '101',
        routineType: 'housekeeping',
        assignedUserID: 7,
        userID: 7,
      }
    })
  const cases: [string, string[], number?][] = [
    ['08:10 in_progress, 09:40 inspection_pending', ['work 08:10 90'], 7],
    ['06:30 in_progress, 15:05 done', ['work 06:30 515'], 11],
    ['08:00 in_progress, 08:10 paused, 08:20 in_progress, 08:30 done', ['work 08:00 30']],
    ['08:00 in_progress, 08:10 abort, 08:20 in_progress, 08:30 done', ['work 08:20 10']],
    ['08:00 in_progress, 08:30 done, 11:00 in_progress', ['work 08:00 30', 'present 11:00 60']],
    // Pausing ends the bar, since another user may continue the work.
    ['08:00 in_progress, 08:10 paused', ['work 08:00 10']],
    // The room is cleaned twice, because an inspector rejected it or the guest returned.
    ['08:00 in_progress, 08:10 waiting, 09:00 open, 09:10 in_progress, 09:15 done', ['work 08:00 10', 'work 09:10 5']],
    ['08:00 in_progress, 08:05 delay', ['work 08:00 5']],
    ['08:00 done', []],
  ]
  for (const [text, bars, hours] of cases) {
    const line = timelineOf({ statusChanges: changes(text), now: at('12:00'), isToday: true })
    const found = line?.bubbles.get('7') ?? []
    const timeOf = (time: number) => new Date(time * 1000).toTimeString().slice(0, 5)
    expect(found.map(({ type, begin, duration }) => `${type} ${timeOf(begin)} ${duration}`)).toEqual(bars)
    if (hours) expect(line!.hours).toHaveLength(hours)
  }
  const rest = (from: string, to?: string) => ({
    type: 'pause' as const,
    userID: 7,
    startTime: at(from),
    ...(to && { endTime: at(to) }),
  })
  const line = timelineOf({
    statusChanges: changes('08:10 in_progress, 09:40 done'),
    breaks: [rest('07:00', '07:30'), rest('08:00', '08:05'), rest('09:00', '09:01'), rest('11:30')],
    now: at('12:00'),
  })!
  const bubbles = line.bubbles.get('7')!
  expect(bubbles.map(({ type, duration }) => [type, duration])).toEqual([
    ['pause', 5],
    ['work', 90],
    ['pause', 30],
  ])
  expect([bubbles[1]!.leftPercent, bubbles[1]!.rightPercent].map(Math.round)).toEqual([3, 72])
})

test('an asset stays selected when its work is assigned', () => {
  const pump = unit(101, { type: 'asset' })
  const heldBy = (userID: number) =>
    build({ workList: [work('guestService', pump, { ID: 1, userID })] }, { flavour: 'ppm', routineIDs: [3] }).rooms
  const rooms = shallowRef(heldBy(0))
  const hotelDay = { flavour: 'ppm', isToday: ref(true) } as HotelDay
  const { selection, toggle, isTicked } = useRoomSelection(hotelDay, rooms)
  selection.start()
  toggle(rooms.value[0]!)
  rooms.value = heldBy(7)
  expect(rooms.value.map(isTicked.value!)).toEqual([true])
})
