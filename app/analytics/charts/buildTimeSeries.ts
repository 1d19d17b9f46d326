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

/** A series in one of the contexts: a line or a set of bars in the chart. */
interface ChartLine<Answer, At extends AxisPoint> {
  timeSeries: TimeSeries<Answer, At>
  context: ChartContext
  response: Answer
  points: At[]
  /** What distinguishes the context from the other one. */
  label: string
  /** Whether this line belongs to the comparison. */
  isBefore: boolean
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
  const lines = contexts.flatMap((context, index) => {
    const response = responses[index]!
    const points = pointsOf(context)
    const label = distinguishingLabel(context, contexts[1 - index])
    return seriesList.map(timeSeries => ({ timeSeries, context, response, points, label, isBefore: index > 0 }))
  })
  const rows = pointsOf(contexts[0]!).map((point, index) => rowAt(lines, point, index))
  return {
    series: lines.map(styleOfLine),
    rows,
    // Totals are for comparisons: for a single series, the latest value says more.
    total: lines.length > 1 ? totalOfLines(lines, rows) : undefined,
  }
}

function styleOfLine<Answer, At extends AxisPoint>(line: ChartLine<Answer, At>): ChartSeries {
  const { timeSeries, label, isBefore } = line
  const { color, comparisonColor = color, isFrame } = timeSeries
  return {
    name: lang.labelled(timeSeries.name, label),
    color: isBefore ? comparisonColor : color,
    edge: isBefore ? color : undefined,
    isFrame,
    isBefore,
  }
}

/** Returns a row with the values of all lines. A shorter comparison has no value in the last rows. */
function rowAt<Answer, At extends AxisPoint>(lines: ChartLine<Answer, At>[], point: At, index: number): ChartRow {
  const { name, short, isMarked } = point
  return {
    name,
    short,
    isMarked,
    names: lines.map(({ points }) => points[index]?.name),
    values: lines.map(({ timeSeries, response, points }) => {
      const ownPoint = points[index]
      return ownPoint && timeSeries.valueIn(response, ownPoint)
    }),
    opens: lines.map(({ timeSeries, context, points }) => {
      const ownPoint = points[index]
      return ownPoint && timeSeries.opens?.(context, ownPoint)
    }),
  }
}

function totalOfLines<Answer, At extends AxisPoint>(lines: ChartLine<Answer, At>[], rows: ChartRow[]): ChartRow {
  return {
    ...totalOf(rows),
    // The comparison may have more buckets than the chart has rows, so don't sum up the rows.
    values: lines.map(({ timeSeries, response, points }) =>
      points.reduce((sum, point) => sum + (timeSeries.valueIn(response, point) ?? 0), 0),
    ),
    opens: lines.map(({ timeSeries, context }) => timeSeries.opens?.(context)),
  }
}
