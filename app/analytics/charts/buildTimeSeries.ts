import { lang } from '@/i18n/lang.ts'
import { totalOf, type Chart, type ChartRow, type ChartSeries } from '@/ui/charts/chart.ts'
import type { ChartContext } from './chartContext.ts'
import { distinguishingLabel } from './comparisonContext.ts'

/** A position on the x-axis: a day, a month, an hour. */
export interface AxisPoint extends Pick<ChartRow, 'name' | 'short' | 'isMarked'> {
  key: string
}

/** A data series, such as the number of entries done. */
export interface TimeSeries<Answer, At extends AxisPoint> extends ChartSeries {
  /** Colour of the same series in the comparison. */
  comparisonColor?: string
  valueIn(response: Answer, at: At): number | undefined
  opens?(context: ChartContext, at?: At): string | undefined
}

/**
 * Builds a chart of values over time. If there are two contexts, the second one is the comparison: its first value is
 * shown beside the first value of the other, and so on.
 */
export function buildTimeSeries<Answer, At extends AxisPoint>(
  seriesList: TimeSeries<Answer, At>[],
  contexts: ChartContext[],
  responses: Answer[],
  pointsOf: (context: ChartContext) => At[],
): Chart {
  const lines = contexts.flatMap((context, at) => {
    const points = pointsOf(context)
    const label = distinguishingLabel(context, contexts[1 - at])
    return seriesList.map(timeSeries => ({
      timeSeries,
      context,
      points,
      label,
      response: responses[at]!,
      isBefore: at > 0,
    }))
  })
  const rows = pointsOf(contexts[0]!).map(({ name, short, isMarked }, row) => ({
    name,
    short,
    isMarked,
    names: lines.map(({ points }) => points[row]?.name),
    values: lines.map(({ timeSeries, points, response }) => points[row] && timeSeries.valueIn(response, points[row])),
    opens: lines.map(({ timeSeries, context, points }) => points[row] && timeSeries.opens?.(context, points[row])),
  }))
  return {
    series: lines.map(({ timeSeries: { name, color, comparisonColor = color, isFrame }, label, isBefore }) => ({
      name: lang.labelled(name, label),
      color: isBefore ? comparisonColor : color,
      edge: isBefore ? color : undefined,
      isFrame,
      isBefore,
    })),
    rows,
    // Totals are for comparisons: for a single series, the latest value says more.
    total: lines[1] && {
      ...totalOf(rows),
      // The comparison may have more buckets than the chart has rows, so don't sum up the rows.
      values: lines.map(({ timeSeries, points, response }) =>
        points.reduce((sum, at) => sum + (timeSeries.valueIn(response, at) ?? 0), 0),
      ),
      opens: lines.map(({ timeSeries, context }) => timeSeries.opens?.(context)),
    },
  }
}
