import { expect, test } from 'vitest'
import { dayOf } from '../../../api/days.ts'
import type { Condition } from '../../../api/works/records.ts'
import { allot } from './allot.ts'
import { comesByItself, intervalOn, type LabelRule, type RoomDay } from './labelRules.ts'
import { wantedWork, type PlannedRoom } from './wantedWorks.ts'

/** A Wednesday. */
const day = dayOf({ year: 2026, month: 12, dayOfMonth: 23 })
const seconds = (days: number) => (day + days) * 86_400

test.each<[Partial<LabelRule>, Partial<RoomDay>, Condition, boolean]>([
  [{ role: 'earlyCheckin', options: { etaStart: 420, etaEnd: 660 } }, { eta: 600 }, 'checkin', true],
  [{ role: 'earlyCheckin', options: { etaStart: 420, etaEnd: 660 } }, { eta: 700 }, 'checkin', false],
  [{ role: 'earlyCheckin', options: { etaStart: 420, etaEnd: 660 } }, {}, 'checkin', false],
  [{ role: 'critical', options: { criticalTimeDiff: 120 } }, { eta: 780, etd: 660 }, 'checkout', true],
  [{ role: 'critical', options: { criticalTimeDiff: 120 } }, { eta: 840, etd: 660 }, 'checkout', false],
  [{ role: 'linenChange', options: { repeatType: 'stayDays', repeatStep: 3 } }, { since: day - 3 }, 'stay', true],
  [{ role: 'linenChange', options: { repeatType: 'stayDays', repeatStep: 3 } }, { since: day - 4 }, 'stay', false],
  [{ options: { repeatType: 'daily', repeatStep: 2, repeatNextDate: seconds(-4) } }, {}, 'stay', true],
  [{ options: { repeatType: 'daily', repeatStep: 2, repeatNextDate: seconds(1) } }, {}, 'stay', false],
  [{ options: { repeatType: 'monthly', repeatNextDate: seconds(-30) } }, {}, 'stay', true],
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
  [{ intervalApplyType: 'cleaningDays', cleaningDays: ['wednesday'], skipCleaningStep: 2 }, 2, true],
  [{ intervalApplyType: 'cleaningDays', cleaningDays: ['wednesday'], skipCleaningStep: 2 }, 1, false],
  [{ isGreenOption: true, activePMSLabels: [3] }, 1, undefined],
])('with the interval %j a room is cleaned after %i nights: %s', (options, nights, isCleaned) => {
  const rule: LabelRule = { ID: 1, role: 'interval', createrType: null, options }
  expect(intervalOn(rule, { day, since: day - nights, pmsLabelIDs: [] })?.isCleaned).toBe(isCleaned)
})

const rules = (['checkout', 'stay', 'checkin'] as const).map((condition, at) => ({
  settingID: at,
  condition,
  priority: 5,
  credits: [10, 5, 0][at]!,
  checklistID: null,
}))
const stay = { eta: 840, etd: 600, pmsLabelIDs: [] }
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
  ['it was left dirty', { isDirty: true }, ['checkout']],
  ['nobody was here', {}, undefined],
])('what is to be done when %s', (_, room, conditions) => {
  const planned: PlannedRoom = { ID: 1, roomType: 'room', isDirty: false, stays: [], ...room }
  expect(wantedWork(planned, day, { routineID: 1, roomTypeID: 1 }, rules, [])?.conditions).toEqual(conditions)
})

test('people get rooms side by side, as many as they can do, and only where they work', () => {
  const rooms = [1, 2, 3, 4, 5, 6].map(ID => ({ ID, sectionID: ID < 5 ? 1 : 2, credits: 10 }))
  const given = allot(rooms, [
    { userID: 1, capacity: 100, sections: [1] },
    { userID: 2, capacity: 10, sections: [1] },
  ])
  expect([...given]).toEqual([
    [1, 1],
    [2, 1],
    [3, 2],
  ])
})
