import { timeSpan } from '@/core/time/relativeTime.ts'
import { lang } from '@/i18n/lang.ts'
import BarChart from '@/ui/charts/BarChart.vue'
import { edgedStyle, partsOfWhole, singleSeriesChart } from '@/ui/charts/chart.ts'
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

export const priorityCount: ChartDescription<[PriorityAnswer]> = {
  requests: context => [{ path: 'tmStatistic/repairsByPriority', body: entriesRequest(context) }],
  render: ([{ res }], { includeDone, hideTimeTable, listUrl }) =>
    res.length
      ? createChart(BarChart, {
          chart: {
            series: [
              { name: lang.t('Count done', 'statistic'), color: '#109618' },
              {
                name: includeDone ? lang.t('Count created', 'statistic') : lang.t('Count overall', 'statistic'),
                color: '#DC3912',
                isFrame: true,
              },
            ],
            rows: res.map(row => {
              const priority = { priorityMin: row.Priorität, priorityMax: row.Priorität }
              const hours = Number(row['Stunden bis erledigt'])
              return {
                name: lang.t(`priority_${row.Priorität}`, 'tasks'),
                note: hours && !hideTimeTable ? durationNote(hours) : undefined,
                values: [Number(row['Anzahl erledigt']), Number(row.Anzahl)],
                opens: [
                  listUrl({ ...priority, state: 'done', includeDoneInTimespan: includeDone && 1 }),
                  listUrl({ ...priority, showDone: 1 }),
                ],
              }
            }),
          },
        })
      : undefined,
}

const hours = Array.from({ length: 24 }, (_, hour) => {
  const key = String(hour).padStart(2, '0')
  return { key, name: `${key}:00`, short: key }
})
const hourPaths = { created: 'createHoursExport', done: 'doneByTime', both: 'createDoneHoursOfDay' }

const hourContexts = (context: ChartContext) =>
  [context, context.mode ? undefined : comparisonContext(context)].filter(one => !!one)

export const createHours: ChartDescription<(HoursAnswer & CompareCountAnswer)[]> = {
  requests: context =>
    hourContexts(context).map(hourContext => ({
      path: `tmStatistic/${hourPaths[context.mode ?? 'both']}`,
      body: entriesRequest(hourContext),
    })),
  render(answers, context) {
    const seriesList = [
      {
        mode: 'created',
        name: lang.t('Created', 'statistic'),
        color: '#418ab3',
        comparisonColor: '#b1d1e3',
        isFrame: !context.mode,
      },
      { mode: 'done', name: lang.t('Done', 'statistic'), color: '#a6b727', comparisonColor: '#e2eba0' },
    ].map(({ mode, ...course }) => ({
      ...course,
      mode,
      valueIn: bucketValue(
        ({ stats, statsCreated, statsDone }: HoursAnswer & CompareCountAnswer) =>
          stats ?? (mode === 'done' ? statsDone : statsCreated),
      ),
    }))
    const chart = buildTimeSeries(
      seriesList.filter(({ mode }) => !context.mode || mode === context.mode),
      hourContexts(context),
      answers,
      () => hours,
    )
    return chart.rows.some(({ values }) => values.some(Boolean)) ? createChart(LineChart, { chart }) : undefined
  },
}

export const doneTime: ChartDescription<[DoneTimeAnswer]> = {
  requests: context => [{ path: 'tmStatistic/doneTimePercent', body: entriesRequest(context) }],
  render: ([{ doneAfterTime }]) =>
    doneAfterTime.length
      ? createChart(BarChart, {
          chart: {
            ...singleSeriesChart(
              doneAfterTime.map(({ timeInHours, donePercent }) => ({
                name: formatDuration(timeInHours),
                values: [donePercent],
                paint: edgedStyle('#109618'),
              })),
            ),
            most: 100,
            textOf: value => formatPercent(value, lang.locale()),
          },
        })
      : undefined,
}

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
  render([{ data, center }], { hideDone, listUrl }) {
    const opens = (filter: object) => listUrl({ ...filter, sort: 'newestState' })
    const rows = data
      .filter(({ value, label, color }) => Number(value) && label && color)
      .map(({ state, label, value, color }) => ({
        name: label,
        values: [Number(value)],
        paint: edgedStyle(color),
        opens: [opens({ state })],
      }))
    return data.length
      ? createChart(RingChart, {
          chart: partsOfWhole(rows),
          center: { value: center, opens: opens({ showDone: hideDone ? undefined : 1 }) },
        })
      : undefined
  },
}
