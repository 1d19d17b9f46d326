import { expect, test } from 'vitest'
import type { UnitRow, WorkRow } from '../works/rows.ts'
import { decideOnStep, type Decision, type StepAttempt, type StoredState, type WorkAsLeft } from './stepConflicts.ts'

const [ann, ben, dora] = [1, 2, 4]
const [yesterday, today] = [99, 100]
const at = (hours: number) => hours * 3600
const visit = (userID: number, newStatus: WorkRow['status'], hours: number) => {
  return { ID: 1, userID, newStatus, createTime: at(hours) }
}
const cleaning = { flavour: 'housekeeping', routineType: 'housekeeping', flags: '' }

interface Case extends Partial<Pick<StoredState, 'mayWork' | 'lastVisit'>> {
  tap?: Partial<StepAttempt>
  work?: Partial<WorkRow>
  dirtyAgain?: number
  asLeft?: WorkAsLeft
}

/** Ben has started a room at 8:00, and taps "Done" at 9:00. His phone is offline until 10:00. */
function decide({ tap, work: changes, dirtyAgain = 0, asLeft, ...changedState }: Case) {
  const work = { ...cleaning, userID: ben, status: 'in_progress', day: today, ...changes } as WorkRow
  const unit = { housekeepingStatus: 'dirty', dirtyAgain } as UnitRow
  const lastVisit = visit(ben, 'in_progress', 8)
  return decideOnStep(
    { step: 'done', userID: ben, time: at(9), day: today, seen: 'in_progress', ...tap },
    { today, work, tapped: work, unit, mayWork: work.userID === ben, lastVisit, ...changedState },
    asLeft,
  )
}

test.for<[decision: Decision, sinceTheTap: string, stored: Case]>([
  ['apply', 'nothing has happened', {}],
  ['apply', '"do not disturb" was set', { work: { status: 'delay' } }],
  ['apply', 'it was paused', { work: { status: 'paused' }, asLeft: { userID: ben, status: 'in_progress' } }],
  ['apply', 'it was reassigned', { work: { status: 'open', userID: dora }, asLeft: { userID: ben, status: 'open' } }],
  ['apply', 'it was unassigned', { work: { status: 'open', userID: null }, mayWork: true }],
  ['recordAsEarlier', 'it became dirty again', { dirtyAgain: at(9.5) }],
  [
    'reject',
    'it became dirty and Ben started it again',
    { dirtyAgain: at(9.5), lastVisit: visit(ben, 'in_progress', 9.8) },
  ],
  ['reject', 'it was closed', { work: { status: 'inactive' } }],
  ['reject', 'Ann started it for Ben', { lastVisit: visit(ann, 'in_progress', 9.5) }],
  ['ignore', 'Ann finished it for Ben', { work: { status: 'done' }, lastVisit: visit(ann, 'done', 9.5) }],
  ['reject', 'Dora finished it', { work: { status: 'done', userID: dora }, lastVisit: visit(dora, 'done', 9.5) }],
])('%s a late "Done" in a room if %s since the tap', ([decision, , stored]) => {
  expect(decide(stored)).toBe(decision)
})

const start = { step: 'in_progress', seen: 'open' } as const
test.for<[decision: Decision, when: string, stored: Case]>([
  [
    'apply',
    '"Start" if the room has become dirty again',
    { tap: start, work: { status: 'open' }, dirtyAgain: at(9.5) },
  ],
  [
    'onlyCorrectStart',
    '"Start" if checklist answers have started the work',
    { tap: start, lastVisit: visit(ben, 'in_progress', 9.1) },
  ],
  ['reject', '"Done" if the device was outdated', { tap: { seen: 'open' }, lastVisit: visit(ann, 'in_progress', 8) }],
  ['apply', '"Done" if the device was outdated, but its user was in the room last', { tap: { seen: 'open' } }],
  ['reject', '"Done" if the day is over', { work: { status: 'open', day: yesterday } }],
  ['apply', '"Done" if the work was started on the day before', { work: { day: yesterday } }],
  [
    'apply',
    '"Done" if it was tapped before midnight',
    { tap: { day: yesterday }, work: { status: 'open', day: yesterday } },
  ],
])('%s %s', ([decision, , stored]) => {
  expect(decide(stored)).toBe(decision)
})
