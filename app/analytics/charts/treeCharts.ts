/*
 * Requests the entries counted by tree node and those with typed text, both with the same body,
 * and shows them in one chart if either list has rows.
 */
import type { ChartDescription } from './chartDescription.ts'
import type { NodeCountAnswer } from '@api/analytics/entryCharts.ts'
import { createChart } from './chartDescription.ts'
import { countRequest, countMethod, type NodeCount } from './typeCount.ts'
import TypeCountChart from './TypeCountChart.vue'

const typeCount: ChartDescription<[Partial<NodeCountAnswer>, { res?: NodeCount[] }]> = {
  requests(context) {
    if (!context.entryType || !context.type) return []
    const method = countMethod(context)
    // For `location`, the paths end in `locationCountExport` and `manualLocationsExport`: the
    // second needs a capital letter and the plural.
    const plural = `${method.charAt(0).toUpperCase()}${method.slice(1)}s`
    const body = countRequest(context)
    return [
      { path: `tmStatistic/${method}CountExport`, body },
      { path: `tmStatistic/manual${plural}Export`, body },
    ]
  },
  render: ([{ res: counted = [], tree }, { res: typed = [] }], context) =>
    counted.length || typed.length ? createChart(TypeCountChart, { context, counted, typed, tree }) : undefined,
}

export default { typeCount }
