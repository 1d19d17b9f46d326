import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { follow } from '@/core/requests/follow.ts'
import { membership } from '@/core/people/membership.ts'
import type { ListFilters } from '@/ui/list/filters.ts'
import type { HomeStreamAnswer, StreamType } from '@api/dashboard/records.ts'
import { onScopeDispose, watch } from 'vue'
import { hasActivities, readableStreams, usualStream } from './streams.ts'

export type StreamFilters = { type: StreamType; quorlID: string }

/** The start page begins with the stream that the person's board names, until she chooses another one. */
export function followBoard(filters: ListFilters<StreamFilters>) {
  let isLeft = false
  onScopeDispose(() => (isLeft = true))
  let led: StreamFilters | undefined

  const isShown = ({ type, quorlID }: StreamFilters) =>
    filters.texts.value.type === type && filters.texts.value.quorlID === quorlID
  const isChosen = () => filters.isTouched() && !(led && isShown(led))
  /** First what the device knows, then what the board says by now. */
  function lead({ homeScreenStreamType, homeScreenStreamQuorl }: HomeStreamAnswer) {
    if (isLeft || isChosen()) return
    const quorlID = String(homeScreenStreamQuorl || 'false')
    led = {
      type: readableStreams().find(({ name }) => name === homeScreenStreamType)?.name ?? usualStream(),
      quorlID: quorlID === 'false' ? '' : quorlID,
    }
    if (!isShown(led)) filters.set(led)
  }
  function ask() {
    if (isChosen()) return
    const board = ajax('dashboard/getDashboardMobile', { quiet: true }).getc<HomeStreamAnswer>()
    void follow(board, lead, () => undefined)
  }
  const hasBoard = () => hasActivities() && membership.hasProduct('dashboard', currentGlobals.value?.ID)
  watch(hasBoard, has => has && ask(), { immediate: true })
}
