import { entryType } from '@/core/org/entryTypes.ts'
import { useEntryRefresh, isOfType } from '@/core/notifications/autoRefresh.ts'
import { userSettings } from '@/core/session/userSettings.ts'
import { lang } from '@/i18n/lang.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { computed, onScopeDispose, type Ref } from 'vue'
import type { FilterParams } from './filterFields.ts'
import { requestParams, dateIndependentKey } from './filterParams.ts'
import type { ListDescription } from './listDescription.ts'
import { usePagedList } from './usePagedList.ts'

/**
 * The state of a list: its request, items, sections and texts. `texts` are the filters, either from the address or
 * saved by the user.
 */
export function useList<Item>(description: () => ListDescription<Item>, texts: Readonly<Ref<FilterParams>>) {
  const list = computed(description)
  const isSearched = computed(() => Boolean(list.value.search && texts.value.search?.trim()))

  const request = computed(() => {
    const { url, type, search: searchParams, searchesItself } = list.value
    const { search: q, ...filters } = requestParams(texts.value)
    if (!isSearched.value) return { url, query: filters }
    if (searchesItself) return { url, query: { q, ...searchParams } }
    const searchType = Number(entryType(type)?.searchType)
    return { url: 'sphinxSearch.json', query: { q, type: searchType, ...searchParams } }
  })
  const mayBelongHere = (item: ItemRef) => isOfType(item, list.value.type)
  const entries = usePagedList<Item>({
    request: () => request.value,
    storedAs(query) {
      const savedFilters = userSettings.get(list.value.module ?? '').map(({ settings }) => settings)
      return dateIndependentKey(list.value.filters, query, savedFilters)
    },
    get items() {
      return isSearched.value && !list.value.searchesItself ? 'results' : list.value.items
    },
    key: item => list.value.key(item),
    holds: mayBelongHere,
    isCounted: true,
  })
  const { memory, more, busy } = entries

  useEntryRefresh(mayBelongHere, entries)
  // A list with several types of entries doesn't notice their changes, so it is reloaded when the user returns.
  if (!list.value.type) onScopeDispose(() => (memory.time = 0))

  /** Text for a list that is empty with the chosen filters. */
  const emptyWithFilters = computed(() => {
    const ownText = isSearched.value ? undefined : list.value.emptyWithFilters
    return ownText || lang.t('Nothing found', 'mobileApp')
  })
  /** Label of the button that continues the list, once the end of the period is reached. */
  const later = computed(() => {
    const hasPeriodEnd = !isSearched.value && Boolean(texts.value.periodEnd)
    const isAtEnd = !more.value && !busy.value
    const isContinued = Boolean(memory.beyond.value)
    return hasPeriodEnd && isAtEnd && !isContinued ? list.value.later : undefined
  })

  return {
    ...entries,
    items: computed(() => list.value.shown?.(entries.items.value) ?? entries.items.value),
    /**
     * The query of the last request. It differs from the original one if the user has continued the list beyond its
     * end.
     */
    query: computed((): object => memory.beyond.value ?? request.value.query),
    section: (item: Item) => list.value.section?.(item, texts.value) ?? '',
    heading: (section: string) => list.value.heading?.(section) ?? { text: section },
    /** The collapsed sections. */
    hidden: memory.hidden,
    emptyWithFilters,
    later,
    showLater: () => entries.goBeyond({ ...request.value.query, periodEnd: undefined }),
  }
}
