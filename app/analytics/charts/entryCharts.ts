import { timeSpan } from '@/core/time/relativeTime.ts'
import { lang } from '@/i18n/lang.ts'
import BarChart from '@/ui/charts/BarChart.vue'
import { edgedStyle, partsOfWhole, singleSeriesChart, type ChartRow } from '@/ui/charts/chart.ts'
import LineChart from '@/ui/charts/LineChart.vue'
import RingChart from '@/ui/charts/RingChart.vue'
import type {
  CompareCountAnswer,
  DoneTimeAnswer,
  EntryDaysRequest,
  HoursAnswer,
  PriorityAnswer,
  StatesAnswer,
} from '@api/analytics/entryCharts.ts'
import { formatPercent } from '@api/numbers.ts'
import { createChart, type ChartDescription } from './chartDescription.ts'
import type { ChartContext } from './chartContext.ts'
import { comparisonContext } from './comparisonContext.ts'
import { buildTimeSeries } from './buildTimeSeries.ts'
import { bucketValue } from './timeBuckets.ts'

/** The request body of most charts about entries. */
const entriesRequest = ({ entryType, startDate, endDate, quorlID, includeDone }: ChartContext): EntryDaysRequest => ({
  type: entryType,
  minDate: startDate,
  maxDate: endDate,
  quorlID,
  includeDoneInTimespan: includeDone,
})

/** "8 hours", "3 days" */
const formatDuration = (hours: number): string =>
  Number.isInteger(hours / 24) ? timeSpan(hours / 24, 'day') : timeSpan(hours, 'hour')

/** Formats the time until entries are done: in hours if it is less than two days, otherwise in days. */
const durationNote = (hours: number) =>
  lang.t('%time until done', 'statistic', {
    '%time': hours < 48 ? timeSpan(Math.max(1, Math.round(hours)), 'hour') : timeSpan(Math.round(hours / 24), 'day'),
  })

/** Chart of the number of entries done and created, and of the time until they were done, by priority. */
export const priorityCount: ChartDescription<[PriorityAnswer]> = {
  requests: context => [{ path: 'tmStatistic/repairsByPriority', body: entriesRequest(context) }],
  render([{ res: priorities }], context) {
    if (!priorities.length) return undefined
    const doneSeries = { name: lang.t('Count done', 'statistic'), color: '#109618' }
    const createdSeries = {
      name: context.includeDone ? lang.t('Count created', 'statistic') : lang.t('Count overall', 'statistic'),
      color: '#DC3912',
      isFrame: true,
    }
    const rows = priorities.map(counts => priorityRow(counts, context))
    return createChart(BarChart, { chart: { series: [doneSeries, createdSeries], rows } })
  },
}

/** Returns the row of one priority. The response has German field names. */
function priorityRow(
  {
    Priorität: priority,
    Anzahl: createdCount,
    'Anzahl erledigt': doneCount,
    'Stunden bis erledigt': hoursUntilDone,
  }: PriorityAnswer['res'][number],
  { includeDone, hideTimeTable, listUrl }: ChartContext,
): ChartRow {
  const hours = Number(hoursUntilDone)
  const filter = { priorityMin: priority, priorityMax: priority }
  return {
    name: lang.t(`priority_${priority}`, 'tasks'),
    note: hours && !hideTimeTable ? durationNote(hours) : undefined,
    values: [Number(doneCount), Number(createdCount)],
    opens: [
      listUrl({ ...filter, state: 'done', includeDoneInTimespan: includeDone && 1 }),
      listUrl({ ...filter, showDone: 1 }),
    ],
  }
}

/** The hours from "00" to "23". */
const hours = Array.from({ length: 24 }, (_, hour) => {
  const key = String(hour).padStart(2, '0')
  return { key, name: `${key}:00`, short: key }
})
const hourPaths = { created: 'createHoursExport', done: 'doneByTime', both: 'createDoneHoursOfDay' }

/** Returns the contexts to show. Only a chart with both series includes the comparison. */
function hourContexts(context: ChartContext): ChartContext[] {
  const comparison = context.mode ? undefined : comparisonContext(context)
  return comparison ? [context, comparison] : [context]
}

/** Chart of the number of entries created and done, by hour of the day. With `mode`, it shows only one of the two. */
export const createHours: ChartDescription<(HoursAnswer & CompareCountAnswer)[]> = {
  requests: context =>
    hourContexts(context).map(hourContext => ({
      path: `tmStatistic/${hourPaths[context.mode ?? 'both']}`,
      body: entriesRequest(hourContext),
    })),
  render(answers, context) {
    // A response has `stats` if only one of the series was requested.
    const createdSeries = {
      name: lang.t('Created', 'statistic'),
      color: '#418ab3',
      comparisonColor: '#b1d1e3',
      isFrame: !context.mode,
      valueIn: bucketValue(({ stats, statsCreated }: HoursAnswer & CompareCountAnswer) => stats ?? statsCreated),
    }
    const doneSeries = {
      name: lang.t('Done', 'statistic'),
      color: '#a6b727',
      comparisonColor: '#e2eba0',
      valueIn: bucketValue(({ stats, statsDone }: HoursAnswer & CompareCountAnswer) => stats ?? statsDone),
    }
    const seriesByMode = { created: [createdSeries], done: [doneSeries], both: [createdSeries, doneSeries] }
    const seriesList = seriesByMode[context.mode ?? 'both']
    const chart = buildTimeSeries(seriesList, hourContexts(context), answers, () => hours)
    const hasValues = chart.rows.some(({ values }) => values.some(Boolean))
    return hasValues ? createChart(LineChart, { chart }) : undefined
  },
}

/** Chart of the share of entries that were done after some hours or days. */
export const doneTime: ChartDescription<[DoneTimeAnswer]> = {
  requests: context => [{ path: 'tmStatistic/doneTimePercent', body: entriesRequest(context) }],
  render([{ doneAfterTime }]) {
    if (!doneAfterTime.length) return undefined
    const rows = doneAfterTime.map(({ timeInHours, donePercent }) => ({
      name: formatDuration(timeInHours),
      values: [donePercent],
      paint: edgedStyle('#109618'),
    }))
    const chart = {
      ...singleSeriesChart(rows),
      most: 100,
      textOf: (value: number) => formatPercent(value, lang.locale()),
    }
    return createChart(BarChart, { chart })
  },
}

/** Chart of the current states of entries. */
export const tmStates: ChartDescription<[StatesAnswer]> = {
  requests: ({ entryType, start, end, quorlID, hideDone, hideInDispatch }) => [
    {
      path: 'tmStatistic/getTmStates',
      body: {
        type: entryType,
        start,
        end,
        quorlID,
        hideDone: hideDone || undefined,
        hideInDispatch: hideInDispatch || undefined,
      },
    },
  ],
  render([{ data: states, center }], { hideDone, listUrl }) {
    if (!states.length) return undefined
    const listOf = (filter: object) => listUrl({ ...filter, sort: 'newestState' })
    const visibleStates = states.filter(({ value, label, color }) => Number(value) && label && color)
    const rows = visibleStates.map(({ state, label, value, color }) => ({
      name: label,
      values: [Number(value)],
      paint: edgedStyle(color),
      opens: [listOf({ state })],
    }))
    return createChart(RingChart, {
      chart: partsOfWhole(rows),
      center: { value: center, opens: listOf({ showDone: hideDone ? undefined : 1 }) },
    })
  },
}
