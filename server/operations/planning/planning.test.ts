import { expect, test } from 'vitest'
import { dayOf } from '../../../api/time/days.ts'
import type { Condition } from '../../../api/operations/works/rooms.ts'
import { allot, type ToAllot } from './allot.ts'
import { comesByItself, isCleaningDay, type LabelRule, type RoomDay } from './labelRules.ts'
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
  [{ options: { repeatType: 'daily', repeatStep: 2 }, begins: day - 4 }, {}, 'stay', true],
  [{ options: { repeatType: 'daily', repeatStep: 2 }, begins: day + 2 }, {}, 'stay', false],
  [{ options: { repeatType: 'monthly' }, begins: day - 30 }, {}, 'stay', true],
  // A new guest in a shared room doesn't count the days of the one who stays.
  [{ options: { repeatType: 'stayDays', repeatStep: 2 } }, { since: day - 2 }, 'checkin', false],
  [{ options: {} }, {}, 'stay', false],
  [{ createrType: 'apiCustomer' }, { pmsLabelIDs: [7] }, 'checkin', true],
  [{ role: 'rush' }, {}, 'checkout', false],
])('the label %j comes to a room with %j: case %s, %s', (label, room, condition, comes) => {
  const rule: LabelRule = { ID: 7, role: null, createrType: null, options: {}, ...label }
  expect(comesByItself(rule, { day, pmsLabelIDs: [], ...room }, condition)).toBe(comes)
})

test.each([
  [{ cleaningStep: 2 }, 2, true],
  [{ cleaningStep: 2 }, 3, false],
  [{ cleaningStep: 1, skipWeekDays: ['wednesday'] }, 1, false],
  // The turn of Tuesday comes a day later, and the next one counts from there.
  [{ cleaningStep: 3, skipWeekDays: ['tuesday'] }, 4, true],
  [{ cleaningStep: 3, skipWeekDays: ['sunday'] }, 6, false],
  [{ cleaningStep: 7, skipWeekDays: ['sunday', 'monday', 'tuesday'] }, 10, true],
  // A rule that leaves no day holds nowhere.
  [{ skipWeekDays: ['monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday', 'sunday'] }, 2, undefined],
  [{ intervalApplyType: 'cleaningDays', cleaningDays: [] }, 2, undefined],
  [{ intervalApplyType: 'cleaningDays', cleaningDays: ['wednesday'], skipCleaningStep: 2 }, 3, true],
  [{ intervalApplyType: 'cleaningDays', cleaningDays: ['wednesday'], skipCleaningStep: 2 }, 2, false],
  [{ isGreenOption: true, activePMSLabels: [3] }, 1, undefined],
  // Some guests want to be left alone until they leave.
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
    'one leaves and one comes',
    {
      stays: [
        { ...stay, arrival: day - 1, departure: day },
        { ...stay, arrival: day, departure: day + 2 },
      ],
    },
    ['checkout', 'checkin'],
  ],
  ['somebody comes into a clean room', { stays: [{ ...stay, arrival: day, departure: day + 2 }] }, undefined],
  [
    'she finds it dirty',
    { isAskedFor: true, stays: [{ ...stay, arrival: day, departure: day + 2 }] },
    ['stay', 'checkin'],
  ],
  ['it was left dirty', { isDirty: true }, ['checkout']],
  ['nobody was here', {}, undefined],
])('what is to be done when %s', (_, more, conditions) => {
  const work = wantedWork({ ...room, ...more }, day, place, rules, [])
  expect(work?.entries.map(({ condition }) => condition)).toEqual(conditions)
})

test('a room is free when the last of those who share it has left, whoever has it for some hours after them', () => {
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
const wish = label(4, 'stay', { createrType: 'apiCustomer' })
const guest = (nights: number, pmsLabelIDs: number[] = []) => ({
  stays: [{ ...stay, arrival: day - nights, departure: day + 1, pmsLabelIDs }],
})
test.each<[string, Partial<PlannedRoom>, PlannedLabel[], number[] | undefined, string[]]>([
  ['a stay is cleaned at its turn, which shows', guest(3), [green, everyThird], [1], []],
  ['else nobody comes', guest(2), [green, everyThird], undefined, []],
  ['but for what is due all the same', guest(2), [everyThird, daily], [3], ['miniWork']],
  ['what a guest has chosen holds over the rule for all', guest(3, [4]), [everyThird, green, wish], undefined, []],
  [
    'a room that is ready is only got ready for a wish',
    { stays: [{ ...stay, arrival: day, departure: day + 1, pmsLabelIDs: [5] }] },
    [label(5, 'checkin', { createrType: 'apiCustomer' })],
    [5],
    ['miniWork', 'hasArrival'],
  ],
  [
    'or where the front desk has left word',
    { stays: [{ ...stay, arrival: day, departure: day + 1, traces: 'Extra bed' }] },
    [],
    [],
    ['miniWork', 'hasArrival'],
  ],
  [
    'a room that was empty for long is looked at',
    { lastUse: day - 3 },
    [label(6, 'checkin', { role: 'refresh', options: { refreshAfter: 3 } })],
    [6],
    ['isRefresh'],
  ],
  ['a label of other room types stays away', guest(1), [{ ...daily, roomTypes: [2] }], [], []],
])('%s', (_, more, labels, labelIDs, flags) => {
  const work = wantedWork({ ...room, ...more }, day, place, rules, labels)
  expect(work?.entries.flatMap(entry => entry.labels.map(({ labelID }) => labelID))).toEqual(labelIDs)
  expect(work?.flags ?? []).toEqual(flags)
})

const people = (...all: [capacity: number, ...sections: number[]][]) =>
  all.map(([capacity, ...sections], at) => ({ userID: at + 1, capacity, sections, works: [] }))
test.for<[string, ReturnType<typeof people>, credits: number[][], string]>([
  ['rooms side by side', people([100], [100]), [[5, 10, 5, 5, 10, 5]], '111222'],
  ['as much as the others, by the time that she has', people([90], [30]), [[10, 10, 10, 10]], '1112'],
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
    'less on one floor where another one has nobody else',
    people([40, 1, 2], [40, 1]),
    [
      [10, 10, 10, 10],
      [10, 10, 10, 10],
    ],
    '2222 1111',
  ],
  [
    'what others make room for',
    people([20, 1, 2], [20, 2, 3], [20, 3]),
    [
      [10, 10],
      [10, 10],
      [10, 10],
    ],
    '11 22 33',
  ],
  ['what fits only once somebody passes another one on', people([10], [15]), [[5, 10, 10]], '221'],
])('people get %s', ([, helpers, floors, expected]) => {
  const rooms = floors.flatMap((floor, at) => floor.map(credits => ({ sectionID: at + 1, credits })))
  const works = rooms.map((room, at) => ({ ...room, ID: at + 1 }))
  const given = allot(works, helpers)
  const rows = [...Map.groupBy(works, work => work.sectionID).values()]
  expect(rows.map(row => row.map(({ ID }) => given.get(ID) ?? '-').join('')).join(' ')).toBe(expected)
})

test('a room that the app gave passes on where that makes room for one that nobody has', () => {
  const [given, free] = [1, 2].map(ID => ({ ID, sectionID: ID, credits: 10 })) as [ToAllot, ToAllot]
  const helpers = [
    { userID: 1, capacity: 10, sections: [1, 2], works: [given] },
    { userID: 2, capacity: 10, sections: [1], works: [] },
  ]
  expect(allot([free], helpers)).toEqual(
    new Map([
      [free.ID, 1],
      [given.ID, 2],
    ]),
  )
})
