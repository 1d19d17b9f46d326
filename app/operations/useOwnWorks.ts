import { ajax } from '@/core/requests/ajax.ts'
import { getDateText, toSeconds } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { sameId } from '@/core/text.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { pendingChanges } from '@/core/offline/pendingChanges.ts'
import { user } from '@/core/session/user.ts'
import { useAutoRefresh } from '@/core/notifications/autoRefresh.ts'
import type { CachedResponse } from '@/core/requests/cachedResponse.ts'
import { createPrefetcher } from '@/entries/prefetch.ts'
import type { Id } from '@api/common.ts'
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
  const worksInScope = inAll ? works : works.filter(work => sameId(work.quorlID, quorlID))
  return worksInScope.filter(({ workStatus, routineID }) =>
    state ? workStatus === state.workStatus && sameId(routineID, state.routineID) : !isFinished(workStatus),
  )
}

/** Loads the user's work on the selected day, and unassigned work. */
export function useOwnWorks(hotelDay: HotelDay, filter: () => WorkFilter) {
  const { flavour, day, isToday, quorlID, quorls } = hotelDay
  function loadWorks(quiet = false): CachedResponse<WorkListAnswer | MaintenanceAnswer> {
    if (flavour === 'ppm') {
      const params = { day: toSeconds(dayToDate(day.value)) }
      const request = ajax('ppm/workGroups/mine', { params, quiet })
      if (!isToday.value) return request.getc<MaintenanceAnswer>(params)
      // The cache key for today has no date, so that technicians still find their work offline tomorrow. But if all of
      // it is finished, that says nothing about tomorrow: clear the cache.
      const cached = request.getStored<MaintenanceAnswer>()?.workGroups.map(withConfirmedSteps)
      if (cached?.every(({ workStatus }) => isFinished(workStatus))) request.setStored(undefined, undefined)
      return request.getc<MaintenanceAnswer>()
    }
    const { order, state, inAll } = filter()
    return ajax('housekeeping/allocatedWork/getByUser', { quiet }).postc<WorkListAnswer>({
      userID: user.get()?.ID,
      day: getDateText(dayToDate(day.value), '', true),
      filterStatus: state?.workStatus ?? 'open',
      quorlID: quorlID.value,
      orderBy: order,
      basicSettingsType: flavour,
      ...(state && { routineID: state.routineID }),
      ...(inAll && { otherQuorls: quorls.value.map(({ ID }) => ID) }),
    })
  }
  repeatRequest = () => loadWorks(true)
  const { data, busy, ...resource } = useAsyncData(
    () => loadWorks(),
    () => (flavour === 'ppm' ? day.value : JSON.stringify([day.value, quorlID.value, filter()])),
  )
  const reload = () => Promise.all([hotelDay.failed.value && hotelDay.reload(), resource.reload()])
  useAutoRefresh(reload, isWork)
  onScopeDispose(pendingChanges.reloadAfterChanges(reload))
  /** The user's work that matches the filter. Undefined until it is loaded. */
  const works = computed(() => {
    if (!data.value) return undefined
    if ('workGroups' in data.value)
      return filterWorks(data.value.workGroups.map(withConfirmedSteps), filter(), quorlID.value)
    return data.value.workList.map(withConfirmedSteps)
  })
  const readNext = createPrefetcher(prefetchWork)
  const isNotOwn = (one: WorkGroup) => Number(!sameId(one.userID, user.get()?.ID))
  /**
   * Prefetches the user's own work first. Only a limited number is prefetched, and in a large hotel, the list may begin
   * with many unassigned items.
   */
  const ownFirst = () => (works.value ?? []).toSorted((a, b) => isNotOwn(a) - isNotOwn(b))
  // Also prefetch when the list comes from the cache: the app may have been closed before everything was loaded.
  watch(works, () => isToday.value && readNext(ownFirst()), { immediate: true })
  return { works, busy, failed: computed(() => hotelDay.failed.value ?? resource.failed.value), reload }
}
