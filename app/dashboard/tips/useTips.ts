import { ajax } from '@/core/requests/ajax.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { sameId } from '@/core/text.ts'
import { isUrgent, noticeTipp, showTippDetailModal } from '@/entries/home/tipps.ts'
import type { TippEntry, TippListAnswer, TippListRequest } from '@api/entries/activities.ts'
import type { ConfigOf } from '@api/dashboard/records.ts'
import { computed, watch } from 'vue'

async function loadTips(type: 'update' | 'tipps'): Promise<TippEntry[]> {
  const request: TippListRequest = { onlyUnignored: true, onlyStillValid: true, type }
  const answer = await ajax('tipps/getList', { quiet: true }).post<TippListAnswer>(request)
  return answer.items
}

async function loadTipsFromRandomStart(): Promise<TippEntry[]> {
  const tips = await loadTips('tipps')
  const start = Math.floor(Math.random() * tips.length)
  return [...tips.slice(start), ...tips.slice(0, start)]
}

/** Loads tips or news about the app. If the module shows both, the tips follow when all news is dismissed. */
export function useTips(selectedType: () => ConfigOf<'tippUpdate'>['type']) {
  /** Whether the user has just dismissed the last news, so that the tips are next. */
  let isNewsRead = false
  async function loadCurrent(): Promise<TippEntry[]> {
    const showsNews = !isNewsRead && selectedType() !== 'tipps'
    const news = showsNews ? await loadTips('update') : []
    if (news.length || selectedType() === 'updates') return news
    return loadTipsFromRandomStart()
  }
  /** The first item is the one that is shown. */
  const resource = useAsyncData(loadCurrent, selectedType)
  const { data } = resource
  const current = computed(() => data.value?.[0])

  function removeTip({ ID, update }: TippEntry) {
    const remainingTips = data.value?.filter(tip => !sameId(tip.ID, ID)) ?? []
    isNewsRead = !remainingTips.length && Boolean(update) && selectedType() === 'tippsAndUpdates'
    data.value = isNewsRead ? undefined : remainingTips
    if (isNewsRead) void resource.reload()
  }
  async function open(tip: TippEntry) {
    if (await showTippDetailModal(tip.ID)) removeTip(tip)
  }
  // Open urgent news as soon as they are loaded.
  watch(
    data,
    () => {
      const tip = current.value
      if (tip?.update && isUrgent(tip)) void open(tip)
    },
    { once: true },
  )

  return {
    resource,
    current,
    open,
    showNext() {
      const [first, ...others] = data.value!
      data.value = [...others, first!]
    },
    dismiss(tip: TippEntry) {
      void noticeTipp(tip.ID)
      removeTip(tip)
    },
  }
}
