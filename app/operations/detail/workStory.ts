import { lang } from '@/i18n/lang.ts'
import { hasValue } from '@api/common.ts'
import type { Id } from '@api/common.ts'
import type { WorkDetails, WorkStatusChange } from '@api/operations/works/records.ts'
import { isAdditional } from '@api/operations/works/statusTexts.ts'
import { isFinished } from '@api/operations/works/steps.ts'

/** The one of up to three works in a row that tells how the room stands now. */
export function displayWork(work: WorkDetails): WorkDetails {
  const { previousWork, followUpWork } = work
  if (isAdditional(work)) return work
  if (followUpWork && isFinished(work.workStatus)) return followUpWork
  return previousWork && !isFinished(previousWork.workStatus) ? previousWork : work
}

type Kind = Pick<WorkDetails, 'routineType' | 'conditions'>

/** What is done here, where it has a name for everybody: other work is called by its routine. */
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

/** Why it came back, until it is done again. That somebody called it done and took that back doesn't count. */
export function reworkReason({ statusChanges }: Pick<WorkDetails, 'statusChanges'>): string {
  let reopener: Id | undefined
  for (const { newStatus, userID, result } of statusChanges) {
    if (newStatus === 'rework') return result ?? ''
    if (newStatus !== 'abort' && isFinished(newStatus) && userID !== reopener) return ''
    reopener = newStatus === 'open' && hasValue(userID) ? userID : undefined
  }
  return ''
}

export interface Course {
  /** Who did it, or has it to do. */
  userID: Id
  startedTime?: number
  finishedTime?: number
}

/** When a work was begun and finished the last time, and by whom. */
export function courseOf({ userID, statusChanges }: Pick<WorkDetails, 'userID' | 'statusChanges'>): Course {
  const isBegun = (change?: WorkStatusChange) =>
    ['in_progress', 'paused', 'inspection_pending', 'done', 'inactive'].includes(change?.newStatus ?? '')
  if (!isBegun(statusChanges[0])) return { userID }
  const start = statusChanges.findIndex(({ newStatus }) => newStatus === 'in_progress')
  const since = start < 0 ? statusChanges : statusChanges.slice(0, start)
  // An inspection that is done closes the cleaning once more; who cleaned said so first.
  const end = since.findLast(({ newStatus }) => newStatus === 'done' || newStatus === 'inspection_pending')
  const started = statusChanges[start]
  const doer = [end?.userID, started?.userID].find(ID => hasValue(ID))
  return {
    userID: doer ?? userID,
    ...(started && { startedTime: started.createTime }),
    ...(end && { finishedTime: end.createTime }),
  }
}

/** What a room's day began with. */
export function beginningOf({ statusChanges }: Pick<WorkDetails, 'statusChanges'>) {
  const [oldest, second] = statusChanges.toReversed()
  if (oldest?.newStatus === 'waiting' && second?.newStatus === 'open') {
    return { text: lang.t('Checkout', 'housekeeping'), time: second.createTime }
  }
  return oldest?.newStatus === 'open' || oldest?.newStatus === 'waiting'
    ? { text: lang.t('Created', 'housekeeping'), time: oldest.createTime }
    : undefined
}
