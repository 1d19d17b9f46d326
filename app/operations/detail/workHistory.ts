import { lang } from '@/i18n/lang.ts'
import { hasValue } from '@api/common.ts'
import type { Id } from '@api/common.ts'
import type { WorkDetails, WorkStatusChange } from '@api/operations/works/records.ts'
import { isAdditional } from '@api/operations/works/statusTexts.ts'
import { isFinished } from '@api/operations/works/steps.ts'

/** Returns the work that determines the room's current status: this one, the one before, or the one after it. */
export function workForRoomStatus(work: WorkDetails): WorkDetails {
  const { previousWork, followUpWork } = work
  if (isAdditional(work)) return work
  if (followUpWork && isFinished(work.workStatus)) return followUpWork
  return previousWork && !isFinished(previousWork.workStatus) ? previousWork : work
}

type Kind = Pick<WorkDetails, 'routineType' | 'conditions'>

/**
 * Returns the name of a kind of work. Cleaning and inspections have fixed names for stays and departures. Other work is
 * named after its routine.
 */
export function workTypeText({ routineType, conditions }: Kind, routineName = ''): string {
  const isStay = conditions.includes('stay')
  if (isStay || conditions.includes('checkout')) {
    if (routineType === 'housekeeping') {
      return isStay ? lang.t('Stayover cleaning', 'housekeeping') : lang.t('Departure cleaning', 'housekeeping')
    }
    if (routineType === 'inspection') {
      return isStay ? lang.t('Stayover inspection', 'housekeeping') : lang.t('Departure inspection', 'housekeeping')
    }
  }
  return routineName || routineType
}

/**
 * Returns why the work was rejected, if it hasn't been finished again. Finishing it by mistake and reopening it doesn't
 * count.
 */
export function reworkReason({ statusChanges }: Pick<WorkDetails, 'statusChanges'>): string {
  let reopener: Id | undefined
  for (const { newStatus, userID, result } of statusChanges) {
    if (newStatus === 'rework') return result ?? ''
    if (newStatus !== 'abort' && isFinished(newStatus) && userID !== reopener) return ''
    reopener = newStatus === 'open' && hasValue(userID) ? userID : undefined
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
  const hasStarted = (change?: WorkStatusChange) =>
    ['in_progress', 'paused', 'inspection_pending', 'done', 'inactive'].includes(change?.newStatus ?? '')
  if (!hasStarted(statusChanges[0])) return { userID }
  const start = statusChanges.findIndex(({ newStatus }) => newStatus === 'in_progress')
  const since = start < 0 ? statusChanges : statusChanges.slice(0, start)
  // A finished inspection sets the cleaning to "done" once more. The earliest of these changes is the cleaner's own.
  const end = since.findLast(({ newStatus }) => newStatus === 'done' || newStatus === 'inspection_pending')
  const started = statusChanges[start]
  const doer = [end?.userID, started?.userID].find(ID => hasValue(ID))
  return {
    userID: doer ?? userID,
    ...(started && { startedTime: started.createTime }),
    ...(end && { finishedTime: end.createTime }),
  }
}

/** Returns the first event in the room on this day, such as the checkout, with its time. */
export function firstEventOf({ statusChanges }: Pick<WorkDetails, 'statusChanges'>) {
  const [oldest, second] = statusChanges.toReversed()
  if (oldest?.newStatus === 'waiting' && second?.newStatus === 'open') {
    return { text: lang.t('Checkout', 'housekeeping'), time: second.createTime }
  }
  return oldest?.newStatus === 'open' || oldest?.newStatus === 'waiting'
    ? { text: lang.t('Created', 'housekeeping'), time: oldest.createTime }
    : undefined
}
