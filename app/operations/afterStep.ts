import { waitingChanges, type WaitingChange } from '@/core/waiting/waitingChanges.ts'
import type { StepRequest, WorkDetails, WorkGroup } from '@api/operations/works/records.ts'
import { isAdditional } from '@api/operations/works/statusTexts.ts'
import { follow, type Outcome, type WorkStep } from '@api/operations/works/steps.ts'
import { pageOfWork } from './workTexts.ts'

/** As lists tell it, or with those before and after it in the same room. */
type Work = Pick<WorkGroup, 'ID' | 'workStatus' | 'since' | 'routineType' | 'flags' | 'isUninspected' | 'workUnit'> &
  Partial<Pick<WorkDetails, 'previousWork' | 'followUpWork'>>

export const stepOf = ({ body }: Pick<WaitingChange, 'body'>) => (body as StepRequest).status

/** A work as it is once the step has been taken, as far as the app can tell. */
export function afterStep<One extends Work>(work: One, step: WorkStep): One {
  const { workStatus, workUnit, previousWork, followUpWork } = work
  const isInspected = work.routineType === 'housekeeping' && !work.isUninspected && !isAdditional(work)
  const chain = {
    status: workStatus,
    previous: previousWork?.workStatus,
    followUp: followUpWork?.workStatus ?? (isInspected ? 'waiting' : undefined),
  }
  // An inspector who sends back the work before hers waits for it.
  const after: Outcome = step === 'rework' ? { status: 'waiting', previous: 'rework' } : follow(step, chain)
  const signs = workUnit.roomStatus.split(',').filter(Boolean)
  const { isDnd = signs.includes('dnd') } = after
  const roomStatus = [...signs.filter(sign => sign !== 'dnd'), ...(isDnd ? ['dnd'] : [])].join(',')
  return {
    ...work,
    workStatus: after.status,
    workUnit: { ...workUnit, roomStatus },
    ...(previousWork && after.previous && { previousWork: { ...previousWork, workStatus: after.previous } }),
    ...(followUpWork && after.followUp && { followUpWork: { ...followUpWork, workStatus: after.followUp } }),
  }
}

/** A work as the hotel has agreed to it: on a bad line it may take long until it can be read again. */
export function withTaken<One extends Work>(work: One): One {
  const { since: known = 0, workStatus } = work
  const news = waitingChanges.taken(pageOfWork(work.ID)).filter(
    // Whoever is in a room has been so since she began, also when a sign is taken off its door.
    taken =>
      taken.since > known || (taken.since === known && workStatus === 'in_progress' && stepOf(taken) === 'remove_dnd'),
  )
  return news.reduce((before, taken) => ({ ...afterStep(before, stepOf(taken)), since: taken.since }), work)
}

/** The same with what was tapped here and still waits for a connection. */
export const withWaiting = <One extends Work>(work: One): One =>
  waitingChanges.about(pageOfWork(work.ID)).map(stepOf).reduce(afterStep, work)
