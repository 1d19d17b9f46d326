import { lang } from '@/i18n/lang.ts'
import { useListFilters } from '@/ui/list/filters.ts'
import { computed } from 'vue'

const names = {
  overview: () => lang.t('Overview', 'statistic'),
  scheduling: () => lang.t('Scheduled', 'report'),
  repository: () => lang.t('Documents', 'report'),
}

/** Figures, the reports that tell them by themselves, and what those have made. */
export type ScreenPart = keyof typeof names

/** The part of a screen that is open; the address names it. */
export function useScreenParts(offered: () => ScreenPart[]) {
  const { texts, set } = useListFilters<{ part: string }>(() => [{ params: { part: '' }, isApart: true }])
  const parts = computed(() => offered().map(name => ({ name, label: names[name]() })))
  const part = computed({
    get: (): ScreenPart => parts.value.find(({ name }) => name === texts.value.part)?.name ?? 'overview',
    set: name => set({ part: name === 'overview' ? '' : name }),
  })
  return { parts, part }
}
