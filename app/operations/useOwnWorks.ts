import { ajax } from '@/core/requests/ajax.ts'
import { fixedDateText, toSeconds } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { sameId } from '@/core/text.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { user } from '@/core/session/user.ts'
import { useAutoRefresh } from '@/core/notifications/autoRefresh.ts'
import type { CachedResponse } from '@/core/requests/cachedResponse.ts'
import { createPrefetcher } from '@/entries/prefetch.ts'
import type { Id } from '@api/common.ts'
import type { Day } from '@api/time/days.ts'
import type { MaintenanceAnswer, WorkGroup, WorkListAnswer } from '@api/operations/works/records.ts'
import { isFinished, type WorkStatus } from '@api/operations/works/steps.ts'
import { computed, onScopeDispose, watch } from 'vue'
import { withConfirmedSteps } from './applyStep.ts'
import type { HotelDay } from './useHotelDay.ts'
import { prefetchWork } from './prefetchWork.ts'
import { isWork } from './workTexts.ts'

export type WorkOrder = 'priority' | 'roomName' | 'eta' | 'etd'

export interface StatusFilter {
  workStatus: WorkStatus
  routineID: Id
}

interface WorkFilter {
  order: WorkOrder
  state?: StatusFilter
  /** Whether to list the work of all hotels, not only of the selected one. */
  inAll: boolean
}

/** Repeats the request of the list that was shown last. */
let repeatRequest: (() => PromiseLike<unknown>) | undefined

/** Reloads the user's work after a change elsewhere, so that the cached list is up to date offline. */
export const refreshOwnWorks = () => void repeatRequest?.().then(undefined, () => undefined)

/** Filters maintenance by hotel and status, since the server sends the works of all hotels in every status. */
function filterWorks(works: WorkGroup[], { state, inAll }: WorkFilter, quorlID: Id): WorkGroup[] {
  return works.filter(work => {
    if (!inAll && !sameId(work.quorlID, quorlID)) return false
    if (!state) return !isFinished(work.workStatus)
    return work.workStatus === state.workStatus && sameId(work.routineID, state.routineID)
  })
}

function loadMaintenance(day: Day, isToday: boolean, quiet: boolean): CachedResponse<MaintenanceAnswer> {
  const params = { day: toSeconds(dayToDate(day)) }
  const request = ajax('ppm/workGroups/mine', { params, quiet })
  if (!isToday) return request.getc<MaintenanceAnswer>(params)
  // The cache key for today has no date, so that technicians still find their work offline tomorrow. But if all of
  // it is finished, that says nothing about tomorrow: clear the cache.
  const cachedWorks = request.getStored<MaintenanceAnswer>()?.workGroups.map(withConfirmedSteps)
  const isAllFinished = cachedWorks?.every(({ workStatus }) => isFinished(workStatus))
  if (isAllFinished) request.setStored(undefined, undefined)
  return request.getc<MaintenanceAnswer>()
}

function loadRooms(hotelDay: HotelDay, filter: WorkFilter, quiet: boolean): CachedResponse<WorkListAnswer> {
  const { flavour, day, quorlID, quorls } = hotelDay
  const { order, state, inAll } = filter
  const request: Record<string, unknown> = {
    userID: user.get()?.ID,
    day: fixedDateText(dayToDate(day.value)),
    filterStatus: state?.workStatus ?? 'open',
    quorlID: quorlID.value,
    orderBy: order,
    basicSettingsType: flavour,
  }
  if (state) request.routineID = state.routineID
  if (inAll) request.otherQuorls = quorls.value.map(({ ID }) => ID)
  return ajax('housekeeping/allocatedWork/getByUser', { quiet }).postc<WorkListAnswer>(request)
}

/** Loads the user's work on the selected day, and unassigned work. */
export function useOwnWorks(hotelDay: HotelDay, filter: () => WorkFilter) {
  const { flavour, day, isToday, quorlID } = hotelDay

  function loadWorks(quiet = false): CachedResponse<WorkListAnswer | MaintenanceAnswer> {
    if (flavour === 'ppm') return loadMaintenance(day.value, isToday.value, quiet)
    return loadRooms(hotelDay, filter(), quiet)
  }
  repeatRequest = () => loadWorks(true)
  const { data, busy, ...resource } = useAsyncData(
    () => loadWorks(),
    // Maintenance is filtered here, so it only has to be loaded again for another day.
    () => (flavour === 'ppm' ? day.value : JSON.stringify([day.value, quorlID.value, filter()])),
  )
  const reload = () => Promise.all([hotelDay.failed.value && hotelDay.reload(), resource.reload()])
  useAutoRefresh(reload, isWork)
  onScopeDispose(pendingChanges.reloadAfterChanges(reload))

  /** The user's work that matches the filter. Undefined until it is loaded. */
  const works = computed(() => {
    const answer = data.value
    if (!answer) return undefined
    if ('workList' in answer) return answer.workList.map(withConfirmedSteps)
    return filterWorks(answer.workGroups.map(withConfirmedSteps), filter(), quorlID.value)
  })

  const prefetchAll = createPrefetcher(prefetchWork)
  function prefetchWorks() {
    if (!isToday.value) return
    const listedWorks = works.value ?? []
    const isOwn = ({ userID }: WorkGroup) => sameId(userID, user.get()?.ID)
    // The user's own work comes first. Only a limited number is prefetched, and in a large hotel, the list may begin with
    // many unassigned items.
    prefetchAll([...listedWorks.filter(isOwn), ...listedWorks.filter(work => !isOwn(work))])
  }
  // Also prefetch when the list comes from the cache: the app may have been closed before everything was loaded.
  watch(works, prefetchWorks, { immediate: true })
  return { works, busy, failed: computed(() => hotelDay.failed.value ?? resource.failed.value), reload }
}
