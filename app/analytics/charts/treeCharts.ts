import type { ChartDescription } from './chartDescription.ts'
import type { NodeCountAnswer } from '@api/analytics/entryCharts.ts'
import { drawn } from './chartDescription.ts'
import { countAsked, wayOf, type NodeCount } from './typeCount.ts'
import TypeCountChart from './TypeCountChart.vue'

const typeCount: ChartDescription<[Partial<NodeCountAnswer>, { res?: NodeCount[] }]> = {
  ask(place) {
    if (!place.entryType || !place.type) return []
    const way = wayOf(place)
    const plural = `${way.charAt(0).toUpperCase()}${way.slice(1)}s`
    const body = countAsked(place)
    return [
      { path: `tmStatistic/${way}CountExport`, body },
      { path: `tmStatistic/manual${plural}Export`, body },
    ]
  },
  draw: ([{ res: counted = [], tree }, { res: typed = [] }], place) =>
    counted.length || typed.length ? drawn(TypeCountChart, { place, counted, typed, tree }) : undefined,
}

export default { typeCount }
