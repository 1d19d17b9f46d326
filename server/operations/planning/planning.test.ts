import { expect, test } from 'vitest'
import { dayOf } from '../../../api/time/days.ts'
import type { Condition } from '../../../api/operations/works/rooms.ts'
import { balanceWorkload, type AssignableWork } from './balanceWorkload.ts'
import { appliesAutomatically, isCleaningDay, type LabelRule, type RoomDay } from './labelRules.ts'
import { wantedWork, type PlannedLabel, type PlannedRoom } from './wantedWorks.ts'

/** A Wednesday. */
const day = dayOf({ year: 2026, month: 12, dayOfMonth: 23 })

test.each<[Partial<LabelRule>, Partial<RoomDay>, Condition, boolean]>([
  [{ role: 'earlyCheckin', options: { etaStart: 420, etaEnd: 660 } }, { eta: 600 }, 'checkin', true],
  [{ role: 'earlyCheckin', options: { etaStart: 420, etaEnd: 660 } }, { eta: 700 }, 'checkin', false],
  [{ role: 'earlyCheckin', options: { etaStart: 420, etaEnd: 660 } }, {}, 'checkin', false],
  [{ role: 'critical', options: { criticalTimeDiff: 120 } }, { eta: 780, etd: 660 }, 'checkout', true],
  [{ role: 'critical', options: { criticalTimeDiff: 120 } }, { eta: 840, etd: 660 }, 'checkout', false],
  [{ role: 'linenChange', options: { repeatType: 'stayDays', repeatStep: 3 } }, { since: day - 3 }, 'stay', true],
  [{ role: 'linenChange', options: { repeatType: 'stayDays', repeatStep: 3 } }, { since: day - 4 }, 'stay', false],
  [{ options: { repeatType: 'daily', repeatStep: 2 }, firstDay: day - 4 }, {}, 'stay', true],
  [{ options: { repeatType: 'daily', repeatStep: 2 }, firstDay: day + 2 }, {}, 'stay', false],
  [{ options: { repeatType: 'monthly' }, firstDay: day - 30 }, {}, 'stay', true],
  // In a shared room, the nights of the guest who stays don't count for the one who arrives.
  [{ options: { repeatType: 'stayDays', repeatStep: 2 } }, { since: day - 2 }, 'checkin', false],
  [{ options: {} }, {}, 'stay', false],
  [{ createrType: 'apiCustomer' }, { pmsLabelIDs: [7] }, 'checkin', true],
  [{ role: 'rush' }, {}, 'checkout', false],
])('label %j in a room with %j, under the condition %s: %s', (label, room, condition, comes) => {
  const rule: LabelRule = { ID: 7, role: null, createrType: null, options: {}, ...label }
  expect(appliesAutomatically(rule, { day, pmsLabelIDs: [], ...room }, condition)).toBe(comes)
})

test.each([
  [{ cleaningStep: 2 }, 2, true],
  [{ cleaningStep: 2 }, 3, false],
  [{ cleaningStep: 1, skipWeekDays: ['wednesday'] }, 1, false],
  // The cleaning due on Tuesday moves to Wednesday, and the interval continues from there.
  [{ cleaningStep: 3, skipWeekDays: ['tuesday'] }, 4, true],
  [{ cleaningStep: 3, skipWeekDays: ['sunday'] }, 6, false],
  [{ cleaningStep: 7, skipWeekDays: ['sunday', 'monday', 'tuesday'] }, 10, true],
  // An interval that leaves no weekday never applies.
  [{ skipWeekDays: ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday'] }, 2, undefined],
  [{ intervalApplyType: 'cleaningDays', cleaningDays: [] }, 2, undefined],
  [{ intervalApplyType: 'cleaningDays', cleaningDays: ['wednesday'], skipCleaningStep: 2 }, 3, true],
  [{ intervalApplyType: 'cleaningDays', cleaningDays: ['wednesday'], skipCleaningStep: 2 }, 2, false],
  [{ isGreenOption: true, activePMSLabels: [3] }, 1, undefined],
  // Some guests want no cleaning until they leave.
  [{ isGreenOption: true, activePMSLabels: [7], intervalApplyType: 'cleaningDays' }, 2, false],
])('with the interval %j a room is cleaned after %i nights: %s', (options, nights, isCleaned) => {
  const rule: LabelRule = { ID: 1, role: 'interval', createrType: null, options }
  expect(isCleaningDay(rule, { day, since: day - nights, pmsLabelIDs: [7] })).toBe(isCleaned)
})

const rules = (['checkout', 'stay', 'checkin'] as const).map((condition, at) => ({
  settingID: at,
  condition,
  priority: 5,
  credits: [10, 5, 0][at]!,
  checklistID: null,
}))
const stay = { eta: 840, etd: 600, pmsLabelIDs: [] as number[] }
const place = { routineID: 1, roomTypeID: 1 }
const room: PlannedRoom = { ID: 1, roomType: 'room', isDirty: false, stays: [] }
test.each<[string, Partial<PlannedRoom>, Condition[] | undefined]>([
  ['a guest stays', { stays: [{ ...stay, arrival: day - 1, departure: day + 1 }] }, ['stay']],
  [
    'one guest leaves and another arrives',
    {
      stays: [
        { ...stay, arrival: day - 1, departure: day },
        { ...stay, arrival: day, departure: day + 2 },
      ],
    },
    ['checkout', 'checkin'],
  ],
  ['a guest arrives in a clean room', { stays: [{ ...stay, arrival: day, departure: day + 2 }] }, undefined],
  [
    'an arriving guest finds the room dirty',
    { isRequested: true, stays: [{ ...stay, arrival: day, departure: day + 2 }] },
    ['stay', 'checkin'],
  ],
  ['the room was left dirty', { isDirty: true }, ['checkout']],
  ['the room was not used', {}, undefined],
])('conditions of the planned work when %s', (_, more, conditions) => {
  const work = wantedWork({ ...room, ...more }, day, place, rules, [])
  expect(work?.entries.map(({ condition }) => condition)).toEqual(conditions)
})

test('a shared room is vacant when the last overnight guest leaves, even if another one has it for some hours after that', () => {
  const guest = (arrival: number, etd: number) => ({ ...stay, arrival, departure: day, etd })
  const stays = [guest(day - 2, 540), guest(day - 1, 720), guest(day, 1080)]
  expect(wantedWork({ ...room, stays }, day, place, rules, [])?.etd).toBe(720)
})

const label = (ID: number, condition: Condition, more: Partial<PlannedLabel> = {}): PlannedLabel => ({
  ID,
  role: null,
  createrType: null,
  options: {},
  defaultCredits: 2,
  checklistID: null,
  activeRoutines: { 1: { [condition]: { credits: null } } },
  roomTypes: null,
  ...more,
})
const everyThird = label(1, 'stay', { role: 'interval', options: { cleaningStep: 3, allowedLabels: [3] } })
const green = label(2, 'stay', {
  role: 'interval',
  options: { cleaningStep: 5, isGreenOption: true, activePMSLabels: [4] },
})
const daily = label(3, 'stay', { options: { repeatType: 'daily' } })
const pmsLabel = label(4, 'stay', { createrType: 'apiCustomer' })
const guest = (nights: number, pmsLabelIDs: number[] = []) => ({
  stays: [{ ...stay, arrival: day - nights, departure: day + 1, pmsLabelIDs }],
})
test.each<[string, Partial<PlannedRoom>, PlannedLabel[], number[] | undefined, string[]]>([
  ['a stay is cleaned on the days of its interval, and shows the label', guest(3), [green, everyThird], [1], []],
  ['on other days, a stay has no work', guest(2), [green, everyThird], undefined, []],
  ['on other days, an allowed label still needs a visit', guest(2), [everyThird, daily], [3], ['miniWork']],
  ['the choice of a guest overrides the general interval', guest(3, [4]), [everyThird, green, pmsLabel], undefined, []],
  [
    'a ready room needs a visit for a request of the arriving guest',
    { stays: [{ ...stay, arrival: day, departure: day + 1, pmsLabelIDs: [5] }] },
    [label(5, 'checkin', { createrType: 'apiCustomer' })],
    [5],
    ['miniWork', 'hasArrival'],
  ],
  [
    'a ready room needs a visit for a note of the front desk',
    { stays: [{ ...stay, arrival: day, departure: day + 1, traces: 'Extra bed' }] },
    [],
    [],
    ['miniWork', 'hasArrival'],
  ],
  [
    'a room that was empty for long is refreshed',
    { lastUse: day - 3 },
    [label(6, 'checkin', { role: 'refresh', options: { refreshAfter: 3 } })],
    [6],
    ['isRefresh'],
  ],
  ['a label of other room types does not apply', guest(1), [{ ...daily, roomTypes: [2] }], [], []],
])('%s', (_, more, labels, labelIDs, flags) => {
  const work = wantedWork({ ...room, ...more }, day, place, rules, labels)
  expect(work?.entries.flatMap(entry => entry.labels.map(({ labelID }) => labelID))).toEqual(labelIDs)
  expect(work?.flags ?? []).toEqual(flags)
})

const people = (...all: [capacity: number, ...sections: number[]][]) =>
  all.map(([capacity, ...sections], at) => ({ userID: at + 1, capacity, sections, works: [] }))
test.for<[string, ReturnType<typeof people>, credits: number[][], string]>([
  ['rooms side by side', people([100], [100]), [[5, 10, 5, 5, 10, 5]], '111222'],
  ['equal parts of their capacity', people([90], [30]), [[10, 10, 10, 10]], '1112'],
  ['no more than they can do', people([20], [10]), [[10, 10, 10, 10]], '112-'],
  [
    'a floor of their own',
    people([20], [20]),
    [
      [10, 10],
      [10, 10],
    ],
    '11 22',
  ],
  [
    'rooms only where they work',
    people([90, 1], [20, 2]),
    [
      [10, 10],
      [10, 10, 10],
    ],
    '11 22-',
  ],
  [
    'fewer rooms on one floor if another floor has nobody else',
    people([40, 1, 2], [40, 1]),
    [
      [10, 10, 10, 10],
      [10, 10, 10, 10],
    ],
    '2222 1111',
  ],
  [
    'rooms for which others make space',
    people([20, 1, 2], [20, 2, 3], [20, 3]),
    [
      [10, 10],
      [10, 10],
      [10, 10],
    ],
    '11 22 33',
  ],
  ['a room that only fits if another one is reassigned', people([10], [15]), [[5, 10, 10]], '221'],
])('distributes rooms: users get %s', ([, staff, floors, expected]) => {
  const rooms = floors.flatMap((floor, at) => floor.map(credits => ({ sectionID: at + 1, credits })))
  const works = rooms.map((room, at) => ({ ...room, ID: at + 1 }))
  const assignees = balanceWorkload(works, staff)
  const rows = [...Map.groupBy(works, work => work.sectionID).values()]
  expect(rows.map(row => row.map(({ ID }) => assignees.get(ID) ?? '-').join('')).join(' ')).toBe(expected)
})

test('a room that the app assigned is reassigned if that makes space for an unassigned one', () => {
  const [assignedWork, free] = [1, 2].map(ID => ({ ID, sectionID: ID, credits: 10 })) as [
    AssignableWork,
    AssignableWork,
  ]
  const staff = [
    { userID: 1, capacity: 10, sections: [1, 2], works: [assignedWork] },
    { userID: 2, capacity: 10, sections: [1], works: [] },
  ]
  expect(balanceWorkload([free], staff)).toEqual(
    new Map([
      [free.ID, 1],
      [assignedWork.ID, 2],
    ]),
  )
})
