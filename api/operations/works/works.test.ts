/*
 * Checks the texts for works and rooms, the steps that users are offered, and the effects of each
 * step. The tests are tables whose rows state only what differs from a default, which the test
 * body merges in. They call pure functions, so rows need no setup and can be added in any order.
 */
import { expect, test } from 'vitest'
import type { HousekeepingStatus } from '../../roomStates.ts'
import { roomStatusPhrases } from './roomTexts.ts'
import type { Wordings } from './settings.ts'
import { conditionPhrase, workStatusPhrase, type StatedWork } from './statusTexts.ts'
import { stepOutcome, availableSteps, type WorkChain, type StepConditions, type WorkStep } from './steps.ts'

const unit = (housekeepingStatus: HousekeepingStatus) => ({ housekeepingStatus })

// Each row has a work, changes to the configuration and the expected text, where a trailing "!"
// means that the text stays in English. The wording "fix" selects no alternative, so the default
// "Task pending" remains but is fixed. "dueOutFix" selects "Due out" and fixes it as well.
test.each<[StatedWork, { inspects?: boolean; wording?: Wordings }, string]>([
  [{ workStatus: 'open' }, {}, 'Dirty'],
  [{ workStatus: 'done' }, {}, 'Inspected'],
  [{ workStatus: 'done' }, { inspects: false }, 'Clean'],
  [{ workStatus: 'done', isUninspected: true }, {}, 'Clean'],
  [{ workStatus: 'inspection_pending' }, {}, 'Clean'],
  [{ workStatus: 'done', routineType: 'inspection' }, { wording: { done: { housekeeping: 'checked' } } }, 'Checked'],
  [{ workStatus: 'done', routineType: 'guestService' }, {}, 'Done'],
  [{ workStatus: 'open', flags: ['isRefresh'] }, {}, 'Task pending'],
  [{ workStatus: 'open', flags: ['isRefresh'] }, { wording: { open: { miniWork: 'fix' } } }, 'Task pending!'],
  [{ workStatus: 'paused', flags: ['miniWork'] }, {}, 'Cleaning paused'],
  [{ workStatus: 'waiting', routineType: 'inspection' }, {}, 'Waiting for cleaning'],
  [{ workStatus: 'waiting', routineType: 'inspection', workUnit: unit('clean') }, {}, 'Waiting for checkout'],
  [{ workStatus: 'waiting' }, { wording: { waiting: { default: 'dueOutFix' } } }, 'Due out!'],
  [{ workStatus: 'rework' }, { wording: { rework: { default: 'rework' } } }, 'Rework needed'],
  [{}, {}, ''],
])('status text of %j with wording %j: %s', (work, config, text) => {
  // Rooms are inspected unless the row says otherwise, because `config` is spread last.
  const phrase = workStatusPhrase(work, { inspects: true, ...config })
  // A work without a status has no phrase and is compared as an empty text.
  expect(`${phrase?.text ?? ''}${phrase?.isFixed ? '!' : ''}`).toBe(text)
})

// "departure" is no key among the texts for "checkout", so the default is used, and the ending
// only sets `isFixed`. "checkin" is a key and replaces "Arrival".
test('a hotel can choose the wording for arrivals and departures', () => {
  expect(conditionPhrase('checkout', { checkout: { default: 'departureFix' } })).toEqual({
    text: 'Departure',
    isFixed: true,
  })
  expect(conditionPhrase('checkin', { checkin: { default: 'checkin' } })).toEqual({ text: 'Checkin', isFixed: false })
})

// The third row shows that a closed room hides its cleaning status, the last that "dnd" is left
// out because it has no text.
test.each([
  [{ housekeepingStatus: 'inspected', frontOfficeStatus: 'vacant' }, true, 'Vacant, clean & inspected'],
  [{ housekeepingStatus: 'inspected', frontOfficeStatus: 'vacant' }, false, 'Vacant & clean'],
  [{ housekeepingStatus: 'dirty', frontOfficeStatus: 'out_of_order' }, true, 'Out of order'],
  [{ roomStatus: 'occupied,dnd,is_shared' }, true, 'Occupied, Shared'],
] as const)('status text of room %j, inspections: %s', (room, inspects, text) => {
  const phrases = roomStatusPhrases(room, { inspects })
  expect(phrases.map(one => one.text).join(', ')).toBe(text)
})

/**
 * An open work of today in an empty room, for a user with both permissions. Changing a value here
 * changes the meaning of every row below.
 */
const defaultStanding: StepConditions = {
  status: 'open',
  mayChange: true,
  maySet: true,
  isOccupied: false,
  isDnd: false,
}
// The expected steps are in button order, which `toEqual` checks too. Without a start button or
// the right to start, an open work can be finished at once. In the last row, "rework" would be
// possible because the previous work is done, but on another day only the steps in `endingSteps`
// remain.
test.each<[Partial<StepConditions>, WorkStep[]]>([
  [{}, ['in_progress']],
  [{ hidesStart: true }, ['done']],
  [{ maySet: false }, ['done']],
  [{ status: 'in_progress' }, ['done', 'paused', 'abort']],
  [{ status: 'in_progress', mayChange: false }, ['paused']],
  [{ status: 'paused', mayChange: false }, ['in_progress', 'abort']],
  [{ status: 'done', previous: 'done' }, ['open', 'rework']],
  [{ previous: 'inspection_pending' }, ['in_progress', 'rework']],
  [{ mayChange: false, maySet: false, isOccupied: true }, ['delay']],
  [{ isOccupied: true, isDnd: true }, ['in_progress', 'remove_dnd']],
  [{ isOfOtherDay: true, isOccupied: true }, []],
  [{ isOfOtherDay: true, status: 'in_progress', previous: 'done' }, ['done', 'paused', 'abort']],
])('steps offered for %j: %j', (standing, steps) => {
  expect(availableSteps({ ...defaultStanding, ...standing })).toEqual(steps)
})

// "done" opens a waiting inspection, while "rework" sends it back to waiting. Reopening an
// inspection turns the previous work from "done" back to "inspection_pending" and leaves the room
// clean. "delay" sets `isDnd` even where the work keeps its status.
test.each<[WorkStep, WorkChain, object]>([
  [
    'done',
    { status: 'in_progress', makes: 'clean', followUp: 'waiting' },
    { status: 'inspection_pending', followUp: 'open', room: 'clean' },
  ],
  ['done', { status: 'in_progress', makes: 'clean' }, { status: 'done', room: 'clean' }],
  [
    'done',
    { status: 'open', makes: 'inspected', previous: 'inspection_pending' },
    { status: 'done', previous: 'done', room: 'inspected' },
  ],
  [
    'rework',
    { status: 'inspection_pending', makes: 'clean', followUp: 'open' },
    { status: 'rework', followUp: 'waiting', room: 'pickup' },
  ],
  [
    'open',
    { status: 'done', makes: 'inspected', previous: 'done' },
    { status: 'open', previous: 'inspection_pending', room: 'clean' },
  ],
  ['delay', { status: 'open', makes: 'clean' }, { status: 'delay', isDnd: true }],
  ['delay', { status: 'done', makes: 'clean' }, { status: 'done', isDnd: true }],
  ['delay', { status: 'inactive', makes: 'clean' }, { status: 'inactive', isDnd: true }],
])('step "%s" on %j results in %j', (step, chain, outcome) => {
  // `toEqual` ignores properties that are undefined, so rows can omit effects that don't occur,
  // such as `previous` for a work without one. `toStrictEqual` would reject them.
  expect(stepOutcome(step, chain)).toEqual(outcome)
})
