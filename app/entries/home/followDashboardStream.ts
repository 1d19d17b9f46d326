import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { applyCachedThenFresh } from '@/core/requests/cachedResponse.ts'
import { membership } from '@/core/people/membership.ts'
import type { ListFilters } from '@/ui/list/filters.ts'
import type { HomeStreamAnswer, StreamType } from '@api/dashboard/records.ts'
import { onScopeDispose, watch } from 'vue'
import { hasActivities, readableStreams, defaultStream } from './streams.ts'

export type StreamFilters = { type: StreamType; quorlID: string }

/** Opens the start page with the stream that is set in the user's dashboard, until the user chooses another one. */
export function followDashboardStream(filters: ListFilters<StreamFilters>) {
  let isLeft = false
  onScopeDispose(() => (isLeft = true))
  let lastShown: StreamFilters | undefined

  const isShown = ({ type, quorlID }: StreamFilters) =>
    filters.texts.value.type === type && filters.texts.value.quorlID === quorlID
  const hasUserChosen = () => filters.isTouched() && !(lastShown && isShown(lastShown))
  /** Shows the stream of this response. Called with the cached response first, then with that of the server. */
  function showStream({ homeScreenStreamType, homeScreenStreamQuorl }: HomeStreamAnswer) {
    if (isLeft || hasUserChosen()) return
    const stream = readableStreams().find(({ name }) => name === homeScreenStreamType)
    // "false" stands for all hotels.
    const isForAllHotels = !homeScreenStreamQuorl || String(homeScreenStreamQuorl) === 'false'
    lastShown = {
      type: stream?.name ?? defaultStream(),
      quorlID: isForAllHotels ? '' : String(homeScreenStreamQuorl),
    }
    if (!isShown(lastShown)) filters.set(lastShown)
  }
  function loadDashboard() {
    if (hasUserChosen()) return
    const request = ajax('dashboard/getDashboardMobile', { quiet: true }).getc<HomeStreamAnswer>()
    void applyCachedThenFresh(request, showStream, () => undefined)
  }
  // The hotel's settings may be loaded after this page.
  const hasDashboard = () => hasActivities() && membership.hasProduct('dashboard', currentGlobals.value?.ID)
  watch(
    hasDashboard,
    isAvailable => {
      if (isAvailable) loadDashboard()
    },
    { immediate: true },
  )
}
