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
  const isChosen = () => filters.isTouched() && !(lastShown && isShown(lastShown))
  /** Shows the stream of this response. Called with the cached response first, then with that of the server. */
  function showStream({ homeScreenStreamType, homeScreenStreamQuorl }: HomeStreamAnswer) {
    if (isLeft || isChosen()) return
    const quorlID = String(homeScreenStreamQuorl || 'false')
    lastShown = {
      type: readableStreams().find(({ name }) => name === homeScreenStreamType)?.name ?? defaultStream(),
      quorlID: quorlID === 'false' ? '' : quorlID,
    }
    if (!isShown(lastShown)) filters.set(lastShown)
  }
  function loadBoard() {
    if (isChosen()) return
    const board = ajax('dashboard/getDashboardMobile', { quiet: true }).getc<HomeStreamAnswer>()
    void applyCachedThenFresh(board, showStream, () => undefined)
  }
  const hasBoard = () => hasActivities() && membership.hasProduct('dashboard', currentGlobals.value?.ID)
  watch(hasBoard, has => has && loadBoard(), { immediate: true })
}
