import { lang } from '@/i18n/lang.ts'
import { useListFilters } from '@/ui/list/filters.ts'
import { computed } from 'vue'

const names = {
  overview: () => lang.t('Overview', 'statistic'),
  scheduling: () => lang.t('Scheduled', 'report'),
  repository: () => lang.t('Documents', 'report'),
}

/** A tab of an analytics page: metrics, scheduled reports, or generated documents. */
export type PageTab = keyof typeof names

/** The selected tab, stored in the URL. */
export function usePageTabs(offered: () => PageTab[]) {
  const { texts, set } = useListFilters<{ part: string }>(() => [{ params: { part: '' }, isSeparate: true }])
  const parts = computed(() => offered().map(name => ({ name, label: names[name]() })))
  const part = computed({
    get: (): PageTab => parts.value.find(({ name }) => name === texts.value.part)?.name ?? 'overview',
    set: name => set({ part: name === 'overview' ? '' : name }),
  })
  return { parts, part }
}
