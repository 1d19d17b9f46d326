import { expect, test } from 'vitest'
import type { UnitRow, WorkRow } from '../works/rows.ts'
import { decideOnStep, type StepAttempt, type StoredState, type WorkAsLeft } from './stepConflicts.ts'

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
function decide({ tap, work: changes, dirtyAgain = 0, asLeft, ...changedState }: Case): string {
  const work = { ...cleaning, userID: ben, status: 'in_progress', day: today, ...changes } as WorkRow
  const unit = { housekeepingStatus: 'dirty', dirtyAgain } as UnitRow
  const lastVisit = visit(ben, 'in_progress', 8)
  const effects = decideOnStep(
    { step: 'done', userID: ben, time: at(9), day: today, seen: 'in_progress', ...tap },
    { today, work, tapped: work, unit, mayWork: work.userID === ben, lastVisit, ...changedState },
    asLeft,
  )
  if (!effects) return 'is rejected'
  if (effects.earlierCleaning) return `is recorded (now ${effects.earlierCleaning.currentStatus})`
  if (effects.outcome) return effects.assigneeID === ben ? 'counts' : 'counts for another user'
  return effects.ownStart ? 'corrects the start' : 'is ignored'
}

test.for<[result: string, since: string, stored: Case]>([
  ['counts', 'nothing has happened', {}],
  ['counts', '"do not disturb" was set', { work: { status: 'delay' } }],
  ['counts', 'it was paused', { work: { status: 'paused' }, asLeft: { userID: ben, status: 'in_progress' } }],
  ['counts', 'it was reassigned', { work: { status: 'open', userID: dora }, asLeft: { userID: ben, status: 'open' } }],
  ['counts', 'it was unassigned', { work: { status: 'open', userID: null }, mayWork: true }],
  ['is recorded (now open)', 'it became dirty again', { dirtyAgain: at(9.5) }],
  [
    'is rejected',
    'it became dirty and Ben started it again',
    { dirtyAgain: at(9.5), lastVisit: visit(ben, 'in_progress', 9.8) },
  ],
  ['is rejected', 'it was closed', { work: { status: 'inactive' } }],
  ['is rejected', 'Ann started it for Ben', { lastVisit: visit(ann, 'in_progress', 9.5) }],
  ['is ignored', 'Ann finished it for Ben', { work: { status: 'done' }, lastVisit: visit(ann, 'done', 9.5) }],
  ['is rejected', 'Dora finished it', { work: { status: 'done', userID: dora }, lastVisit: visit(dora, 'done', 9.5) }],
])('a late "Done" in a room %s if %s since the tap', ([result, , stored]) => {
  expect(decide(stored)).toBe(result)
})

const start = { step: 'in_progress', seen: 'open' } as const
const byAnswer = visit(ben, 'in_progress', 9.1)
test.for<[result: string, when: string, stored: Case]>([
  ['"Start" counts', 'the room has become dirty again', { tap: start, work: { status: 'open' }, dirtyAgain: at(9.5) }],
  ['"Start" corrects the start', 'checklist answers have started the work', { tap: start, lastVisit: byAnswer }],
  ['"Done" is rejected', 'the device was outdated', { tap: { seen: 'open' }, lastVisit: visit(ann, 'in_progress', 8) }],
  ['"Done" counts', 'the device was outdated, but its user was in the room last', { tap: { seen: 'open' } }],
  ['"Done" is rejected', 'the day is over', { work: { status: 'open', day: yesterday } }],
  ['"Done" counts', 'the work was started on the day before', { work: { day: yesterday } }],
  [
    '"Done" counts',
    'it was tapped before midnight',
    { tap: { day: yesterday }, work: { status: 'open', day: yesterday } },
  ],
])('%s if %s', ([result, , stored]) => {
  expect(`"${stored.tap?.step ? 'Start' : 'Done'}" ${decide(stored)}`).toBe(result)
})
