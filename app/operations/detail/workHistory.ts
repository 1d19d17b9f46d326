import { lang } from '@/i18n/lang.ts'
import { hasValue } from '@api/common.ts'
import type { Id } from '@api/common.ts'
import type { WorkDetails, WorkStatusChange } from '@api/operations/works/records.ts'
import { isAdditional } from '@api/operations/works/statusTexts.ts'
import { isFinished } from '@api/operations/works/steps.ts'

/** Returns the work that determines the room's current status: this one, the one before, or the one after it. */
export function workForRoomStatus(work: WorkDetails): WorkDetails {
  const { previousWork, followUpWork } = work
  // Additional work, such as bringing a cot, doesn't change the status of the room.
  if (isAdditional(work)) return work
  if (followUpWork && isFinished(work.workStatus)) return followUpWork
  if (previousWork && !isFinished(previousWork.workStatus)) return previousWork
  return work
}

type Kind = Pick<WorkDetails, 'routineType' | 'conditions'>

/**
 * Returns the name of a kind of work. Cleaning and inspections have fixed names for stays and departures. Other work is
 * named after its routine.
 */
export function workTypeText({ routineType, conditions }: Kind, routineName = ''): string {
  const isStay = conditions.includes('stay')
  const isDeparture = !isStay && conditions.includes('checkout')
  if (routineType === 'housekeeping') {
    if (isStay) return lang.t('Stayover cleaning', 'housekeeping')
    if (isDeparture) return lang.t('Departure cleaning', 'housekeeping')
  }
  if (routineType === 'inspection') {
    if (isStay) return lang.t('Stayover inspection', 'housekeeping')
    if (isDeparture) return lang.t('Departure inspection', 'housekeeping')
  }
  return routineName || routineType
}

/**
 * Returns why the work was rejected, if it hasn't been finished again. Finishing it by mistake and reopening it doesn't
 * count.
 */
export function reworkReason({ statusChanges }: Pick<WorkDetails, 'statusChanges'>): string {
  /** The user who reopened the work right after the change that is examined next. */
  let reopenedBy: Id | undefined
  // The newest change comes first.
  for (const { newStatus, userID, result } of statusChanges) {
    if (newStatus === 'rework') return result ?? ''
    const wasFinished = newStatus !== 'abort' && isFinished(newStatus)
    const wasMistake = userID === reopenedBy
    if (wasFinished && !wasMistake) return ''
    reopenedBy = newStatus === 'open' && hasValue(userID) ? userID : undefined
  }
  return ''
}

export interface WorkPeriod {
  /** The user who did the work, or its assignee. */
  userID: Id
  startedTime?: number
  finishedTime?: number
}

/** Returns when a work item was last started and finished, and by whom. */
export function lastWorkPeriod({ userID, statusChanges }: Pick<WorkDetails, 'userID' | 'statusChanges'>): WorkPeriod {
  // The newest change comes first.
  const currentStatus = statusChanges[0]?.newStatus
  const isStarted = currentStatus !== undefined && startedStatuses.includes(currentStatus)
  if (!isStarted) return { userID }

  const startIndex = statusChanges.findIndex(({ newStatus }) => newStatus === 'in_progress')
  const start = statusChanges[startIndex]
  const changesSinceStart = start ? statusChanges.slice(0, startIndex) : statusChanges
  // A finished inspection sets the cleaning to "done" once more. The earliest of these changes is the cleaner's own.
  const end = changesSinceStart.findLast(({ newStatus }) => newStatus === 'done' || newStatus === 'inspection_pending')

  const period: WorkPeriod = { userID }
  // The user who has finished the work counts as the one who did it. The server's own changes have no user.
  if (hasValue(end?.userID)) period.userID = end!.userID
  else if (hasValue(start?.userID)) period.userID = start!.userID
  if (start) period.startedTime = start.createTime
  if (end) period.finishedTime = end.createTime
  return period
}

const startedStatuses: WorkStatusChange['newStatus'][] = [
  'in_progress',
  'paused',
  'inspection_pending',
  'done',
  'inactive',
]

/** Returns the first event in the room on this day, such as the checkout, with its time. */
export function firstEventOf({ statusChanges }: Pick<WorkDetails, 'statusChanges'>) {
  const [first, second] = statusChanges.toReversed()
  const waitedForGuest = first?.newStatus === 'waiting'
  if (waitedForGuest && second?.newStatus === 'open') {
    return { text: lang.t('Checkout', 'housekeeping'), time: second.createTime }
  }
  if (waitedForGuest || first?.newStatus === 'open') {
    return { text: lang.t('Created', 'housekeeping'), time: first.createTime }
  }
  return undefined
}
