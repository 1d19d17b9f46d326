import { today } from '@/core/timeZones/today.ts'
import { useListFilters, type ListFilters } from '@/ui/list/filters.ts'
import type { FilterParams } from '@/ui/list/filterFields.ts'
import type { AnalysableQuorl, AnalyticsTool } from '@api/analytics/statistics.ts'
import { computed, watch, type Ref } from 'vue'
import { useRoute } from 'vue-router'
import { analyticsAccess } from '../analyticsAccess.ts'
import { toUrlParams, hotelParams, parseFilter, type FilterOptions } from './analyticsFilter.ts'
import { analyticsFilterFields } from './analyticsFilterFields.ts'
import { metricsTool } from './metricsTools.ts'
import { hotelGroups, type HotelGroup } from './hotelGroups.ts'
import { roomCounts } from './roomCounts.ts'

/** The tools that a page offers, and the hotels available for each. */
export interface Scope {
  tools(): AnalyticsTool[]
  hotels(tool: AnalyticsTool): AnalysableQuorl[]
}

/** Returns what the user can select: the tools, and the hotels and clusters of each. */
function filterOptionsOf({ tools, hotels }: Scope): FilterOptions {
  const groupsByTool = new Map<AnalyticsTool, HotelGroup[]>()
  for (const tool of tools()) {
    groupsByTool.set(tool, hotelGroups(hotels(tool), analyticsAccess.clusters(tool), roomCounts()))
  }
  return { tools: tools().map(metricsTool), groups: tool => groupsByTool.get(tool.key) ?? [], today: today() }
}

/**
 * Keeps the complete filter in the URL, so that a reload, a shared link and the back button show the same. Missing and
 * invalid parameters are replaced with defaults, but only when `isReady`: until then, a cluster in the URL may be unknown.
 */
export function useAnalyticsFilter(scope: Scope, isReady: Ref<boolean | undefined>) {
  const route = useRoute()
  const { path } = route

  const filterOptions = computed(() => filterOptionsOf(scope))
  const urlFilters = useListFilters(() => analyticsFilterFields(filterOptions.value))

  const selection = computed(() => parseFilter(urlFilters.texts.value, filterOptions.value))
  /** The URL parameters, with defaults for those that are missing or invalid. */
  const completeTexts = computed(() =>
    selection.value ? toUrlParams(selection.value, urlFilters.texts.value) : urlFilters.texts.value,
  )
  function set(changes: FilterParams) {
    const next = { ...completeTexts.value, ...changes }
    const nextSelection =
      parseFilter(next, filterOptions.value) ??
      // The user has no access to the selected hotels with the new tool, so use the default hotels.
      parseFilter({ ...next, ...hotelParams }, filterOptions.value)
    urlFilters.set(nextSelection ? toUrlParams(nextSelection, next) : next)
  }

  watch(
    [completeTexts, isReady],
    ([texts]) => {
      if (!isReady.value) return
      const isComplete = Object.entries(texts).every(([name, text]) => text === urlFilters.texts.value[name])
      // If the user has just left the page, the URL belongs to another one.
      const isOpen = route.path === path
      if (!isComplete && isOpen) urlFilters.set(texts)
    },
    { immediate: true },
  )

  const filters: ListFilters = { ...urlFilters, texts: completeTexts, set }
  return { selection, filterOptions, filters }
}
