import { ajax } from '@/core/requests/ajax.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { sameId } from '@/core/text.ts'
import { isUrgent, noticeTipp, showTippDetailModal } from '@/entries/home/tipps.ts'
import type { TippEntry, TippListAnswer, TippListRequest } from '@api/entries/activities.ts'
import type { ConfigOf } from '@api/dashboard/records.ts'
import { computed, watch } from 'vue'

async function loadTips(type: 'update' | 'tipps'): Promise<TippEntry[]> {
  const request: TippListRequest = { onlyUnignored: true, onlyStillValid: true, type }
  return (await ajax('tipps/getList', { quiet: true }).post<TippListAnswer>(request)).items
}

/** Loads tips or news about the app. If the module shows both, the tips follow when all news is dismissed. */
export function useTips(selectedType: () => ConfigOf<'tippUpdate'>['type']) {
  let isNewsRead = false
  async function loadTipsFromRandomStart() {
    const tips = await loadTips('tipps')
    const first = Math.floor(Math.random() * tips.length)
    return [...tips.slice(first), ...tips.slice(0, first)]
  }
  async function loadCurrent() {
    const news = isNewsRead || selectedType() === 'tipps' ? [] : await loadTips('update')
    return news.length || selectedType() === 'updates' ? news : loadTipsFromRandomStart()
  }
  /** The first item is the one that is shown. */
  const resource = useAsyncData(loadCurrent, selectedType)
  const { data } = resource
  const current = computed(() => data.value?.[0])

  function removeTip({ ID, update }: TippEntry) {
    const remainingTips = data.value?.filter(one => !sameId(one.ID, ID)) ?? []
    isNewsRead = !remainingTips.length && Boolean(update) && selectedType() === 'tippsAndUpdates'
    data.value = isNewsRead ? undefined : remainingTips
    if (isNewsRead) void resource.reload()
  }
  async function open(tip: TippEntry) {
    if (await showTippDetailModal(tip.ID)) removeTip(tip)
  }
  watch(data, () => void (current.value?.update && isUrgent(current.value) && open(current.value)), { once: true })

  return {
    resource,
    current,
    open,
    showNext: () => void (data.value = [...data.value!.slice(1), ...data.value!.slice(0, 1)]),
    dismiss(tip: TippEntry) {
      void noticeTipp(tip.ID)
      removeTip(tip)
    },
  }
}
