import { lang } from '@/i18n/lang.ts'
import BarChart from '@/ui/charts/BarChart.vue'
import { edgedStyle, partsOfWhole, singleSeriesChart } from '@/ui/charts/chart.ts'
import RingChart from '@/ui/charts/RingChart.vue'
import type { CompareCountAnswer, Counts } from '@api/analytics/entryCharts.ts'
import { createChart, type ChartDescription } from './chartDescription.ts'
import type { ChartContext } from './chartContext.ts'
import { requestGrouping, renderOverTime, requestContexts } from './renderOverTime.ts'
import { bucketValue } from './timeBuckets.ts'

const sumOf = (counts: Counts) => Object.values(counts).reduce((sum, count) => sum + count, 0)
const isRing = ({ groupBy, sumDiagType, includeDone }: ChartContext) => !groupBy && !sumDiagType && !includeDone
const countsDone = (context: ChartContext) => context.includeDone ?? (isRing(context) ? undefined : true)

const doneListUrl = (context: ChartContext, days?: ChartContext['span']) =>
  context.listUrl({ state: 'done', includeDoneInTimespan: countsDone(context) && 1 }, days)
const createdListUrl = (context: ChartContext, days?: ChartContext['span']) => context.listUrl({ showDone: 1 }, days)

/** Chart of the number of entries created and done: over time if `groupBy` is set, otherwise in total. */
export const createDone: ChartDescription<CompareCountAnswer[]> = {
  requests: context =>
    (context.groupBy ? requestContexts(context) : [context]).map(({ entryType, start, end, quorlID }) => ({
      path: 'tmStatistic/getCompareCountForDoneTasks',
      body: {
        type: entryType,
        start,
        end,
        quorlID,
        groupBy: context.groupBy ? requestGrouping(context) : 'year',
        includeDoneInTimespan: countsDone(context),
      },
    })),
  render(answers, context) {
    const [created, done] = [sumOf(answers[0]!.statsCreated), sumOf(answers[0]!.statsDone)]
    if (!created && !done) return undefined
    const names = { created: lang.t('Created', 'statistic'), done: lang.t('Done', 'statistic') }
    if (context.groupBy) {
      const seriesList = [
        {
          mode: 'done',
          name: names.done,
          color: '#a8c45c',
          comparisonColor: '#e2eba0',
          valueIn: bucketValue(({ statsDone }: CompareCountAnswer) => statsDone),
          opens: doneListUrl,
        },
        {
          mode: 'created',
          name: names.created,
          color: '#97BBCD',
          comparisonColor: '#b1d1e3',
          isFrame: !context.mode,
          valueIn: bucketValue(({ statsCreated }: CompareCountAnswer) => statsCreated),
          opens: createdListUrl,
        },
      ]
      return renderOverTime(
        seriesList.filter(({ mode }) => !context.mode || mode === context.mode),
        context,
        answers,
      )
    }
    const paint = edgedStyle('#DC3912')
    const notDone = {
      name: lang.t('Not done', 'statistic'),
      values: [Math.max(0, created - done)],
      opens: [context.listUrl()],
    }
    const all = { name: names.created, values: [created], opens: [createdListUrl(context)] }
    const rows = [
      isRing(context) ? { ...notDone, paint } : { ...all, paint: { ...paint, isFrame: true } },
      { name: names.done, values: [done], opens: [doneListUrl(context)], paint: edgedStyle('#109618') },
    ]
    return isRing(context)
      ? createChart(RingChart, { chart: partsOfWhole(rows) })
      : createChart(BarChart, { chart: singleSeriesChart(rows) })
  },
}
