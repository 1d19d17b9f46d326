import { formatDate, dayToDate } from '@/core/time/dates.ts'
import { getDateFormat } from '@/core/org/quorlGlobals.ts'
import { lang } from '@/i18n/lang.ts'
import BarChart from '@/ui/charts/BarChart.vue'
import LineChart from '@/ui/charts/LineChart.vue'
import type { TimeBucket } from '@api/analytics/timeBuckets.ts'
import { createChart, type RenderedChart } from './chartDescription.ts'
import type { ChartContext } from './chartContext.ts'
import { comparisonContext, formatDates } from './comparisonContext.ts'
import { buildTimeSeries, type TimeSeries, type AxisPoint } from './buildTimeSeries.ts'
import { comparisonBuckets, groupingFor, timeBuckets, type Bucket } from './timeBuckets.ts'

/** Charts with more rows than this are line charts, since vertical bars would have no space for their values. */
const maxVerticalBars = 7

/** Returns the label of a day, week, month or year, and a short one for the axis of the chart. */
function bucketLabels(size: TimeBucket, { key, first }: Bucket, count: number) {
  const [number, year] = key.split('.')
  if (size === 'week') {
    const week = lang.t('CW %number', 'statistic', { '%number': number! }).replace(' ', '\u00A0')
    return { name: `${week} ${year}`, short: week }
  }
  if (size !== 'day') return { name: key }
  const date = dayToDate(first)
  const weekday = lang.dayShort(date.getDay())!
  const pattern = getDateFormat().formats.date
  return {
    name: `${weekday} ${formatDate(date, pattern)}`,
    short: count > maxVerticalBars + 1 ? formatDate(date, pattern.replace(/[^DM.]?Y+[^DM.]?/i, '')) : weekday,
  }
}

/**
 * Returns the periods to request: the selected one, and the one to compare it with unless that is a part of it. If
 * yesterday is compared with the same day a week before, the chart shows all eight days in one series.
 */
export function requestContexts(context: ChartContext): ChartContext[] {
  const comparison = comparisonContext(context)
  const { first, last } = context.span
  const isInside =
    comparison &&
    comparison.quorlID === context.quorlID &&
    comparison.span.first >= first &&
    comparison.span.last <= last
  return comparison && !isInside ? [context, comparison] : [context]
}

/**
 * Returns whether to request values by day, week, month or year. Comparisons are requested by day, since their periods
 * don't start with a calendar week or month.
 */
export const requestGrouping = (context: ChartContext): TimeBucket =>
  requestContexts(context)[1] ? 'day' : groupingFor(context.groupBy, context.span)

/**
 * Renders series by day, week, month or year. `comparisonBuckets()` explains which days are compared with which. If a
 * single day is compared with another one, both are marked.
 */
export function renderOverTime<Answer>(
  seriesList: TimeSeries<Answer, Bucket & AxisPoint>[],
  context: ChartContext,
  answers: Answer[],
): RenderedChart {
  const { groupBy, span, startDateCompare, endDateCompare, endDate } = context
  const size = groupingFor(groupBy, span)
  const markedKeys = startDateCompare === endDateCompare ? [startDateCompare, endDate] : []
  const chart = buildTimeSeries(seriesList, requestContexts(context), answers, one =>
    one === context
      ? timeBuckets(size, span).map((bucket, _, { length }) => ({
          ...bucket,
          ...bucketLabels(size, bucket, length),
          isMarked: startDateCompare !== undefined && markedKeys.includes(bucket.key),
        }))
      : comparisonBuckets(size, span, one.span).map(bucket => ({ ...bucket, name: formatDates(bucket) })),
  )
  if (context.hideTotal) chart.total = undefined
  return chart.rows.length > maxVerticalBars || seriesList.length < 2
    ? createChart(LineChart, { chart })
    : createChart(BarChart, { isUpright: true, chart })
}
