import { entryType } from '@/core/house/entryTypes.ts'
import { followEntries, isOfType } from '@/core/notices/staysFresh.ts'
import { userSettings } from '@/core/session/userSettings.ts'
import { lang } from '@/i18n/lang.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import { computed, onScopeDispose, type Ref } from 'vue'
import type { Texts } from './filterFields.ts'
import { sentOf, withoutToday } from './filterTexts.ts'
import type { ListDescription } from './listDescription.ts'
import { usePagedList } from './usePagedList.ts'

/**
 * What a list shows, asks and finds, on a screen of its own or as one of several on a page. `texts` are its filters: those
 * of the address, or any that were saved.
 */
export function useList<Item>(description: () => ListDescription<Item>, texts: Readonly<Ref<Texts>>) {
  const list = computed(description)
  const isSearched = computed(() => Boolean(list.value.search && texts.value.search?.trim()))

  const request = computed(() => {
    const { url, type, search: along, searchesItself } = list.value
    const { search: q, ...filters } = sentOf(texts.value)
    if (!isSearched.value) return { url, query: filters }
    return searchesItself
      ? { url, query: { q, ...along } }
      : { url: 'sphinxSearch.json', query: { q, type: Number(entryType(type)?.searchType), ...along } }
  })
  const isOurs = (one: ItemRef) => isOfType(one, list.value.type)
  const entries = usePagedList<Item>({
    request: () => request.value,
    storedAs(query) {
      const saved = userSettings.get(list.value.module ?? '').map(({ settings }) => settings)
      return withoutToday(list.value.filters, query, saved)
    },
    get items() {
      return isSearched.value && !list.value.searchesItself ? 'results' : list.value.items
    },
    key: item => list.value.key(item),
    holds: isOurs,
    isCounted: true,
  })
  const { memory, more, busy } = entries

  followEntries(isOurs, entries)
  // What is done with one of many kinds shows only when the list is read again.
  if (!list.value.type) onScopeDispose(() => (memory.time = 0))

  return {
    ...entries,
    items: computed(() => list.value.shown?.(entries.items.value) ?? entries.items.value),
    /** What is sent for it, as far as it goes by now. */
    query: computed((): object => memory.beyond.value ?? request.value.query),
    section: (item: Item) => list.value.section?.(item, texts.value) ?? '',
    heading: (section: string) => list.value.heading?.(section) ?? { text: section },
    /** The sections that are folded away. */
    hidden: memory.hidden,
    /** What to say when there is nothing. */
    empty: computed(() => (isSearched.value ? lang.t('Nothing found', 'mobileApp') : list.value.empty)),
    /** Offers to go on, once the end of the period is reached. */
    later: computed(() =>
      isSearched.value || !texts.value.periodEnd || memory.beyond.value || more.value || busy.value
        ? undefined
        : list.value.later,
    ),
    showLater: () => entries.goBeyond({ ...request.value.query, periodEnd: undefined }),
  }
}
