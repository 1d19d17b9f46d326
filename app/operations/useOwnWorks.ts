import { ajax } from '@/core/requests/ajax.ts'
import { getDateText, toSeconds } from '@/core/time/dateTexts.ts'
import { onDay } from '@/core/time/dates.ts'
import { sameId } from '@/core/text.ts'
import { useReading } from '@/core/requests/useReading.ts'
import { waitingChanges } from '@/core/waiting/waitingChanges.ts'
import { user } from '@/core/session/user.ts'
import { staysFresh } from '@/core/notices/staysFresh.ts'
import type { Answers } from '@/core/requests/follow.ts'
import { nextReader } from '@/entries/readAhead.ts'
import type { Id } from '@api/common.ts'
import type { MaintenanceAnswer, WorkGroup, WorkListAnswer } from '@api/operations/works/records.ts'
import { isFinished, type WorkStatus } from '@api/operations/works/steps.ts'
import { computed, onScopeDispose, watch } from 'vue'
import { withTaken } from './afterStep.ts'
import type { WorksPlace } from './useWorksPlace.ts'
import { readWork } from './readWork.ts'
import { isWork } from './workTexts.ts'

export type WorkOrder = 'priority' | 'roomName' | 'eta' | 'etd'

export interface StateFilter {
  workStatus: WorkStatus
  routineID: Id
}

interface Asked {
  order: WorkOrder
  state?: StateFilter
  /** The works of all quorls, not only of the chosen one. */
  inAll: boolean
}

/** For the list that was shown last. */
let askAgain: (() => PromiseLike<unknown>) | undefined

/** After a change elsewhere: without network the list shows what the device has of it. */
export const refreshOwnWorks = () => void askAgain?.().then(undefined, () => undefined)

/** Maintenance comes whole, for all quorls and in every state: the list is narrowed here. */
function narrowed(works: WorkGroup[], { state, inAll }: Asked, quorlID: Id): WorkGroup[] {
  const here = inAll ? works : works.filter(work => sameId(work.quorlID, quorlID))
  return here.filter(({ workStatus, routineID }) =>
    state ? workStatus === state.workStatus && sameId(routineID, state.routineID) : !isFinished(workStatus),
  )
}

/** What this person has to do on the chosen day, and what nobody has yet. */
export function useOwnWorks(place: WorksPlace, asked: () => Asked) {
  const { flavour, day, isToday, quorlID, quorls } = place
  function ask(quiet = false): Answers<WorkListAnswer | MaintenanceAnswer> {
    if (flavour === 'ppm') {
      const params = { day: toSeconds(onDay(day.value)) }
      const request = ajax('ppm/workGroups/mine', { params, quiet })
      if (!isToday.value) return request.getc<MaintenanceAnswer>(params)
      // Machines wait for their technician: without network, tomorrow finds what was read today. Only that nothing is left
      // would say nothing about tomorrow.
      const known = request.getStored<MaintenanceAnswer>()?.workGroups.map(withTaken)
      if (known?.every(({ workStatus }) => isFinished(workStatus))) request.setStored(undefined, undefined)
      return request.getc<MaintenanceAnswer>()
    }
    const { order, state, inAll } = asked()
    return ajax('housekeeping/allocatedWork/getByUser', { quiet }).postc<WorkListAnswer>({
      userID: user.get()?.ID,
      day: getDateText(onDay(day.value), '', true),
      filterStatus: state?.workStatus ?? 'open',
      quorlID: quorlID.value,
      orderBy: order,
      basicSettingsType: flavour,
      ...(state && { routineID: state.routineID }),
      ...(inAll && { otherQuorls: quorls.value.map(({ ID }) => ID) }),
    })
  }
  askAgain = () => ask(true)
  const { data, busy, ...reading } = useReading(
    () => ask(),
    () => (flavour === 'ppm' ? day.value : JSON.stringify([day.value, quorlID.value, asked()])),
  )
  const reload = () => Promise.all([place.failed.value && place.reload(), reading.reload()])
  staysFresh(reload, isWork)
  onScopeDispose(waitingChanges.readAfter(reload))
  /** Nothing as long as they aren't known. */
  const works = computed(() => {
    if (!data.value) return undefined
    if ('workGroups' in data.value) return narrowed(data.value.workGroups.map(withTaken), asked(), quorlID.value)
    return data.value.workList.map(withTaken)
  })
  const readNext = nextReader(readWork)
  const isFree = (one: WorkGroup) => Number(!sameId(one.userID, user.get()?.ID))
  /** In a large house, more than are read ahead may stand before her own that nobody has. */
  const ownFirst = () => (works.value ?? []).toSorted((a, b) => isFree(a) - isFree(b))
  // The device may know the list, and not yet what stands in it: the app ended while that was read.
  watch(works, () => isToday.value && readNext(ownFirst()), { immediate: true })
  return { works, busy, failed: computed(() => place.failed.value ?? reading.failed.value), reload }
}
