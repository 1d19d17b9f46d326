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
function bucketLabels(size: TimeBucket, { key, first }: Bucket, bucketCount: number) {
  if (size === 'week') {
    // The key is "53.2026", for example.
    const [number, year] = key.split('.')
    const week = lang.t('CW %number', 'statistic', { '%number': number! }).replace(' ', '\u00A0')
    return { name: `${week} ${year}`, short: week }
  }
  if (size !== 'day') return { name: key }

  const date = dayToDate(first)
  const weekday = lang.dayShort(date.getDay())!
  const pattern = getDateFormat().formats.date
  const patternWithoutYear = pattern.replace(/[^DM.]?Y+[^DM.]?/i, '')
  // With more than eight days, the weekday alone would be ambiguous.
  const needsDate = bucketCount > maxVerticalBars + 1
  return {
    name: `${weekday} ${formatDate(date, pattern)}`,
    short: needsDate ? formatDate(date, patternWithoutYear) : weekday,
  }
}

/**
 * Returns the periods to request: the selected one, and the one to compare it with unless that is a part of it. If
 * yesterday is compared with the same day a week before, the chart shows all eight days in one series.
 */
export function requestContexts(context: ChartContext): ChartContext[] {
  const comparison = comparisonContext(context)
  if (!comparison) return [context]
  const { quorlID, span } = context
  const isPartOfPeriod =
    comparison.quorlID === quorlID && comparison.span.first >= span.first && comparison.span.last <= span.last
  return isPartOfPeriod ? [context] : [context, comparison]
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
  const size = groupingFor(context.groupBy, context.span)
  const pointsOf = (requested: ChartContext) =>
    requested === context ? ownPoints(size, context) : comparisonPoints(size, context, requested)
  const chart = buildTimeSeries(seriesList, requestContexts(context), answers, pointsOf)
  if (context.hideTotal) chart.total = undefined

  const needsLines = chart.rows.length > maxVerticalBars || seriesList.length < 2
  return needsLines ? createChart(LineChart, { chart }) : createChart(BarChart, { isUpright: true, chart })
}

/** Returns the days, weeks, months or years of the selected period. */
function ownPoints(size: TimeBucket, context: ChartContext): (Bucket & AxisPoint)[] {
  const { span, endDate, startDateCompare, endDateCompare } = context
  const comparesWithDay = startDateCompare !== undefined && startDateCompare === endDateCompare
  const markedKeys = comparesWithDay ? [startDateCompare, endDate] : []
  const buckets = timeBuckets(size, span)
  return buckets.map(bucket => ({
    ...bucket,
    ...bucketLabels(size, bucket, buckets.length),
    isMarked: markedKeys.includes(bucket.key),
  }))
}

const comparisonPoints = (size: TimeBucket, { span }: ChartContext, comparison: ChartContext) =>
  comparisonBuckets(size, span, comparison.span).map(bucket => ({ ...bucket, name: formatDates(bucket) }))
