/*
 * Compares how many entries were created with how many were done, as a ring, as bars or over time.
 * The settings pick the shape, and the same choice decides which done entries the server counts
 * and which the linked list shows, so that number and list agree. Requests and rendering both go
 * by `groupBy`, since the answers arrive in the order of the requests.
 */
import { lang } from '@/i18n/lang.ts'
import BarChart from '@/ui/charts/BarChart.vue'
import { edgedStyle, partsOfWhole, singleSeriesChart, type ChartRow } from '@/ui/charts/chart.ts'
import RingChart from '@/ui/charts/RingChart.vue'
import type { CompareCountAnswer, Counts } from '@api/analytics/entryCharts.ts'
import { createChart, type ChartDescription, type RenderedChart } from './chartDescription.ts'
import type { ChartContext } from './chartContext.ts'
import { requestGrouping, renderOverTime, requestContexts } from './renderOverTime.ts'
import { bucketValue } from './timeBuckets.ts'

const sumOf = (counts: Counts) => Object.values(counts).reduce((sum, count) => sum + count, 0)
/** Whether the chart is a ring of what is done and what isn't. Otherwise it has bars or lines. */
const isRing = ({ groupBy, sumDiagType, includeDone }: ChartContext) => !groupBy && !sumDiagType && !includeDone
/** Whether completed entries count that were created before the period. A ring only divides up those created in it. */
const countsDone = (context: ChartContext) => context.includeDone ?? (isRing(context) ? undefined : true)

const doneListUrl = (context: ChartContext, days?: ChartContext['span']) =>
  context.listUrl({ state: 'done', includeDoneInTimespan: countsDone(context) && 1 }, days)
const createdListUrl = (context: ChartContext, days?: ChartContext['span']) => context.listUrl({ showDone: 1 }, days)

/** Chart of the number of entries created and done: over time if `groupBy` is set, otherwise in total. */
export const createDone: ChartDescription<CompareCountAnswer[]> = {
  requests(context) {
    const contexts = context.groupBy ? requestContexts(context) : [context]
    // Hotel and days come from each context, but the grouping and the done flag from the chart's
    // own, so that the answers can be compared. Without `groupBy`, the buckets are added up
    // anyway, so 'year' does.
    return contexts.map(({ entryType, start, end, quorlID }) => ({
      path: 'tmStatistic/getCompareCountForDoneTasks',
      body: {
        type: entryType,
        start,
        end,
        quorlID,
        groupBy: context.groupBy ? requestGrouping(context) : 'year',
        includeDoneInTimespan: countsDone(context),
      },
    }))
  },
  render(answers, context) {
    // Only the first answer decides whether there is anything to show. Further answers matter just
    // to the chart over time, which gets them all.
    const created = sumOf(answers[0]!.statsCreated)
    const done = sumOf(answers[0]!.statsDone)
    if (!created && !done) return undefined
    if (context.groupBy) return renderOverTime(seriesOf(context), context, answers)
    return isRing(context) ? renderRing(created, done, context) : renderBars(created, done, context)
  },
}

/** Returns the series to show over time. With `mode`, it is only one of the two. */
function seriesOf(context: ChartContext) {
  const done = {
    name: lang.t('Done', 'statistic'),
    color: '#a8c45c',
    comparisonColor: '#e2eba0',
    valueIn: bucketValue(({ statsDone }: CompareCountAnswer) => statsDone),
    opens: doneListUrl,
  }
  // The frame sets created entries apart from the done ones beside them, so a series shown alone
  // goes without.
  const created = {
    name: lang.t('Created', 'statistic'),
    color: '#97BBCD',
    comparisonColor: '#b1d1e3',
    isFrame: !context.mode,
    valueIn: bucketValue(({ statsCreated }: CompareCountAnswer) => statsCreated),
    opens: createdListUrl,
  }
  if (context.mode === 'done') return [done]
  if (context.mode === 'created') return [created]
  // This order is also the order of the values in each row: 5 done and 1 created give [5, 1].
  return [done, created]
}

const createdColor = '#DC3912'

const doneRow = (done: number, context: ChartContext): ChartRow => ({
  name: lang.t('Done', 'statistic'),
  values: [done],
  opens: [doneListUrl(context)],
  paint: edgedStyle('#109618'),
})

function renderRing(created: number, done: number, context: ChartContext): RenderedChart {
  // Done can exceed created when older entries were completed, and a ring can't show a negative
  // part: 3 created and 5 done leave 0.
  const notDoneRow = {
    name: lang.t('Not done', 'statistic'),
    values: [Math.max(0, created - done)],
    opens: [context.listUrl()],
    paint: edgedStyle(createdColor),
  }
  return createChart(RingChart, { chart: partsOfWhole([notDoneRow, doneRow(done, context)]) })
}

/**
 * Bars stand side by side instead of dividing a whole, so both numbers are drawn as they are, even
 * 3 created and 5 done.
 */
function renderBars(created: number, done: number, context: ChartContext): RenderedChart {
  const createdRow = {
    name: lang.t('Created', 'statistic'),
    values: [created],
    opens: [createdListUrl(context)],
    paint: { ...edgedStyle(createdColor), isFrame: true },
  }
  return createChart(BarChart, { chart: singleSeriesChart([createdRow, doneRow(done, context)]) })
}
