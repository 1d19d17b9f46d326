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
export function applyStep<AnyWork extends Work>(work: AnyWork, step: WorkStep): AnyWork {
  const { workUnit, previousWork, followUpWork } = work
  const outcome = predictOutcome(work, step)
  const changedWork = {
    ...work,
    workStatus: outcome.status,
    workUnit: { ...workUnit, roomStatus: withDnd(workUnit.roomStatus, outcome.isDnd) },
  }
  if (previousWork && outcome.previous) {
    changedWork.previousWork = { ...previousWork, workStatus: outcome.previous }
  }
  if (followUpWork && outcome.followUp) {
    changedWork.followUpWork = { ...followUpWork, workStatus: outcome.followUp }
  }
  return changedWork
}

function predictOutcome(work: Work, step: WorkStep): Outcome {
  // The step reopens the previous work. The displayed one, an inspection, has to wait until that is done again.
  if (step === 'rework') return { status: 'waiting', previous: 'rework' }
  // Lists don't contain the inspection that follows a cleaning.
  const needsInspection = work.routineType === 'housekeeping' && !work.isUninspected && !isAdditional(work)
  return stepOutcome(step, {
    status: work.workStatus,
    previous: work.previousWork?.workStatus,
    followUp: work.followUpWork?.workStatus ?? (needsInspection ? 'waiting' : undefined),
  })
}

/**
 * Adds the "Do not disturb" sign to the statuses of a room, or removes it. `roomStatus` is "is_shared,dnd", for
 * example. Without `isDnd`, the sign stays as it is.
 */
function withDnd(roomStatus: string, isDnd?: boolean): string {
  const statuses = roomStatus.split(',').filter(Boolean)
  const hasSign = isDnd ?? statuses.includes('dnd')
  const otherStatuses = statuses.filter(status => status !== 'dnd')
  return (hasSign ? [...otherStatuses, 'dnd'] : otherStatuses).join(',')
}

/** Returns the work as it is after the steps that the server has confirmed since this work was loaded. */
export function withConfirmedSteps<AnyWork extends Work>(work: AnyWork): AnyWork {
  const loadedSince = work.since ?? 0
  const newerSteps = pendingChanges.confirmedSteps(workKey(work.ID)).filter(({ since }) => since > loadedSince)
  let currentWork = work
  for (const step of newerSteps) currentWork = { ...applyStep(currentWork, stepOf(step)), since: step.since }
  return currentWork
}

/** Returns the work as it will be after the steps that are still queued on this device. */
export function withPendingSteps<AnyWork extends Work>(work: AnyWork): AnyWork {
  let currentWork = work
  for (const change of pendingChanges.ofPage(workKey(work.ID))) currentWork = applyStep(currentWork, stepOf(change))
  return currentWork
}
