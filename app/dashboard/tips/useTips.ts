import { ajax } from '@/core/requests/ajax.ts'
import { useReading } from '@/core/requests/useReading.ts'
import { sameId } from '@/core/text.ts'
import { isUrgent, noticeTipp, showTippDetailModal } from '@/entries/home/tipps.ts'
import type { TippEntry, TippListAnswer, TippListRequest } from '@api/entries/activities.ts'
import type { ConfigOf } from '@api/dashboard/records.ts'
import { computed, watch } from 'vue'

async function list(type: 'update' | 'tipps'): Promise<TippEntry[]> {
  const request: TippListRequest = { onlyUnignored: true, onlyStillValid: true, type }
  return (await ajax('tipps/getList', { quiet: true }).post<TippListAnswer>(request)).items
}

/** News about the app, or tips, one after the other. Where both are wanted, the tips come once all news is noticed. */
export function useTips(wanted: () => ConfigOf<'tippUpdate'>['type']) {
  let isNewsRead = false
  async function readTips() {
    const tips = await list('tipps')
    const first = Math.floor(Math.random() * tips.length)
    return [...tips.slice(first), ...tips.slice(0, first)]
  }
  async function read() {
    const news = isNewsRead || wanted() === 'tipps' ? [] : await list('update')
    return news.length || wanted() === 'updates' ? news : readTips()
  }
  /** The one that shows stands first. */
  const reading = useReading(read, wanted)
  const { data } = reading
  const current = computed(() => data.value?.[0])

  function putAway({ ID, update }: TippEntry) {
    const left = data.value?.filter(one => !sameId(one.ID, ID)) ?? []
    isNewsRead = !left.length && Boolean(update) && wanted() === 'tippsAndUpdates'
    data.value = isNewsRead ? undefined : left
    if (isNewsRead) void reading.reload()
  }
  async function open(tip: TippEntry) {
    if (await showTippDetailModal(tip.ID)) putAway(tip)
  }
  watch(data, () => void (current.value?.update && isUrgent(current.value) && open(current.value)), { once: true })

  return {
    reading,
    current,
    open,
    showNext: () => void (data.value = [...data.value!.slice(1), ...data.value!.slice(0, 1)]),
    notice(tip: TippEntry) {
      void noticeTipp(tip.ID)
      putAway(tip)
    },
  }
}
