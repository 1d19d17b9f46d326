import { today } from '@/core/timeZones/today.ts'
import { useListFilters, type ListFilters } from '@/ui/list/filters.ts'
import type { Texts } from '@/ui/list/filterFields.ts'
import type { AnalysableQuorl, AnalyticsTool } from '@api/analytics/statistics.ts'
import { computed, watch } from 'vue'
import { useRoute } from 'vue-router'
import { figures } from '../openFigures.ts'
import { addressOf, places, readChoice, type Offer } from './choice.ts'
import { choiceFields } from './choiceFields.ts'
import { figureTool } from './figureTools.ts'
import { hotelGroups } from './hotelGroups.ts'
import { roomCounts } from './roomCounts.ts'

/** The tools that a screen is for, and the hotels in which each may be seen there. */
export interface Scope {
  tools(): AnalyticsTool[]
  hotels(tool: AnalyticsTool): AnalysableQuorl[]
}

/**
 * What is looked at stands in the address, all of it: a reload, a shared link and going back show the same. What the
 * address leaves open, or nobody knows, is written into it.
 */
export function useChoice({ tools, hotels }: Scope) {
  const route = useRoute()
  const { path } = route

  const offer = computed((): Offer => {
    const groups = new Map(tools().map(tool => [tool, hotelGroups(hotels(tool), figures.areas(tool), roomCounts())]))
    return { tools: tools().map(figureTool), groups: tool => groups.get(tool.key) ?? [], today: today() }
  })
  const inAddress = useListFilters(() => choiceFields(offer.value))

  const choice = computed(() => readChoice(inAddress.texts.value, offer.value))
  const texts = computed(() => (choice.value ? addressOf(choice.value, inAddress.texts.value) : inAddress.texts.value))
  function set(changes: Texts) {
    const next = { ...texts.value, ...changes }
    // Another tool may not be open to her in the same hotels.
    const found = readChoice(next, offer.value) ?? readChoice({ ...next, ...places }, offer.value)
    inAddress.set(found ? addressOf(found, next) : next)
  }

  watch(
    texts,
    () => {
      const isComplete = Object.entries(texts.value).every(([name, text]) => text === inAddress.texts.value[name])
      if (!isComplete && route.path === path) inAddress.set(texts.value)
    },
    { immediate: true },
  )

  const filters: ListFilters = { ...inAddress, texts, set }
  return { choice, offer, filters }
}
