/**
 * Updates work that was loaded before the user's latest steps, such as "Start" or "Done". On a bad connection, it may
 * take long until it can be loaded again, but the user has to see these steps, and the buttons for the next one.
 *
 * There are two kinds, and the second is applied on top of the first:
 *
 * 1. Steps that the server has confirmed since the work was loaded. They count like loaded data.
 * 2. Steps that are still queued on this device. The server may reject them, so they change texts, buttons and counts,
 *    but not the colour of the status.
 *
 * A confirmed step may be older than the loaded work. Both have `since`, the time of the last change on the server:
 *
 * - Work since 9:00 ("Start"), step since 9:10 ("Done"): the work was loaded before the step, so apply it.
 * - Work since 9:10 or later: it includes the step, or somebody has changed it afterwards. Ignore the step.
 *
 * If the server rejects a step, the work isn't in the state that this device shows. The confirmed steps of this work
 * are no longer applied then.
 */

import { pendingChanges, type PendingChange } from '@/core/offline/pendingChanges.ts'
import type { StepRequest, WorkDetails, WorkGroup } from '@api/operations/works/records.ts'
import { isAdditional } from '@api/operations/works/statusTexts.ts'
import { stepOutcome, type Outcome, type WorkStep } from '@api/operations/works/steps.ts'
import { workKey } from './workTexts.ts'

/** A work from a list, or from its own page. Only the latter has the work before and after it in the same room. */
type Work = Pick<WorkGroup, 'ID' | 'workStatus' | 'since' | 'routineType' | 'flags' | 'isUninspected' | 'workUnit'> &
  Partial<Pick<WorkDetails, 'previousWork' | 'followUpWork'>>

export const stepOf = ({ body }: Pick<PendingChange, 'body'>) => (body as StepRequest).status

/** Returns the work as it will be after a step, as far as the app can predict that. */
export function applyStep<One extends Work>(work: One, step: WorkStep): One {
  const { workStatus, workUnit, previousWork, followUpWork } = work
  const isInspected = work.routineType === 'housekeeping' && !work.isUninspected && !isAdditional(work)
  const statuses = {
    status: workStatus,
    previous: previousWork?.workStatus,
    followUp: followUpWork?.workStatus ?? (isInspected ? 'waiting' : undefined),
  }
  // The inspector's work then has to wait for the previous work to be done again.
  const after: Outcome = step === 'rework' ? { status: 'waiting', previous: 'rework' } : stepOutcome(step, statuses)
  const roomStatuses = workUnit.roomStatus.split(',').filter(Boolean)
  const { isDnd = roomStatuses.includes('dnd') } = after
  const roomStatus = [...roomStatuses.filter(sign => sign !== 'dnd'), ...(isDnd ? ['dnd'] : [])].join(',')
  return {
    ...work,
    workStatus: after.status,
    workUnit: { ...workUnit, roomStatus },
    ...(previousWork && after.previous && { previousWork: { ...previousWork, workStatus: after.previous } }),
    ...(followUpWork && after.followUp && { followUpWork: { ...followUpWork, workStatus: after.followUp } }),
  }
}

/** Returns the work as it is after the steps that the server has confirmed since this work was loaded. */
export function withConfirmedSteps<One extends Work>(work: One): One {
  const { since: known = 0 } = work
  const newerSteps = pendingChanges.confirmedSteps(workKey(work.ID)).filter(({ since }) => since > known)
  return newerSteps.reduce((before, taken) => ({ ...applyStep(before, stepOf(taken)), since: taken.since }), work)
}

/** Returns the work as it will be after the steps that are still queued on this device. */
export const withPendingSteps = <One extends Work>(work: One): One =>
  pendingChanges.ofPage(workKey(work.ID)).map(stepOf).reduce(applyStep, work)
