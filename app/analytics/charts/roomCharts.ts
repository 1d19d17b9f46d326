/*
 * Describes the charts of room status, work time and inspection results. Each description turns
 * the chart context into requests, and its `render` takes the answers in the same order, followed
 * by the operations config where `loadMore` is set. A `render` that finds nothing to show returns
 * undefined instead of an empty chart. Room counts and work counts reach the status chart in one
 * common format, built by `countWorks()`.
 */
import HousekeepingStatusStatisticModule from '@/operations/overview/states/HousekeepingStatusStatisticModule.vue'
import type { HousekeepingStatusCounts, RoomState } from '@/operations/overview/states/statusCounts.ts'
import type { OperationsConfig } from '@/operations/qvFinishSetup.ts'
import { lang } from '@/i18n/lang.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { today } from '@/core/timeZones/today.ts'
import { ColorLuminance } from '@/core/colors.ts'
import BarChart from '@/ui/charts/BarChart.vue'
import { edgedStyle, singleSeriesChart } from '@/ui/charts/chart.ts'
import RingChart from '@/ui/charts/RingChart.vue'
import type { MetricValues, StatisticsAnswer, StatisticsQuery } from '@api/analytics/statistics.ts'
import { formatPercent } from '@api/numbers.ts'
import { createChart, type ChartDescription } from './chartDescription.ts'
import { loadOperationsConfig } from '../loadOperationsConfig.ts'
import type { ChartContext } from './chartContext.ts'
import { requestGrouping, renderOverTime, requestContexts } from './renderOverTime.ts'
import { bucketValue, type Bucket } from './timeBuckets.ts'

/**
 * Counts may be strings, so they have to go through `Number()` before they are added: `+` would
 * join '3' and '2' to '32'.
 */
type Count = number | string | undefined

interface WorkCounts {
  workStatus: string
  vacant?: Count
  occupied?: Count
  unassigned_vacant?: Count
  unassigned_occupied?: Count
}
type UnitCounts = Record<string, Count>

/**
 * Several work states share one room state, so their counts add up under the same key. A state
 * without an entry here has no count of its own, but still counts in `overallCount`.
 */
const roomStates: Record<string, RoomState> = {
  open: 'dirty',
  in_progress: 'dirty',
  paused: 'dirty',
  delay: 'dirty',
  rework: 'pickup',
  inspection_pending: 'clean',
  done: 'cleanInspected',
  waiting: 'waiting',
  unassigned: 'unassigned',
  failed: 'failed',
}

/** Counts work items by state, in the format of the daily room overview. */
export function countWorks(rows: WorkCounts[]): HousekeepingStatusCounts {
  // Starts with `overallCount`, so that it is 0 rather than undefined if there are no rows.
  const counts: Record<string, number> = { overallCount: 0 }
  const add = (key: string, count: number) => (counts[key] = (counts[key] ?? 0) + count)
  function addRooms(state: string | undefined, vacant: Count = 0, occupied: Count = 0) {
    if (!state) return
    add(`statusCount_${state}`, Number(vacant) + Number(occupied))
    add(`vacant_statusCount_${state}`, Number(vacant))
    add(`occupied_statusCount_${state}`, Number(occupied))
  }
  // For example, an `open` row with 3 vacant, '2' occupied and 1 `unassigned_vacant` gives an
  // `overallCount` of 5, a `statusCount_dirty` of 5, a `vacant_statusCount_dirty` of 3 and a
  // `statusCount_unassigned` of 1.
  for (const { workStatus, vacant = 0, occupied = 0, unassigned_vacant, unassigned_occupied } of rows) {
    add('overallCount', Number(vacant) + Number(occupied))
    addRooms(roomStates[workStatus], vacant, occupied)
    // These counts come on top of the row's own state. They are left out of `overallCount`, which
    // would otherwise exceed `vacant` plus `occupied`.
    addRooms('unassigned', unassigned_vacant, unassigned_occupied)
  }
  return counts
}

/**
 * Leads back through `roomStates`: `inspected` becomes `done`, which `countWorks()` counts as
 * `cleanInspected`. If an entry changes there, this one has to fit it.
 */
const workStatusOfRoom = { dirty: 'open', pickup: 'rework', clean: 'inspection_pending', inspected: 'done' }

/** Converts the server's room counts to the same format as `countWorks()`. */
function countUnits(row: UnitCounts = {}): HousekeepingStatusCounts {
  const works = Object.entries(workStatusOfRoom).map(([state, workStatus]) => ({
    workStatus,
    vacant: row[`vacant_statusCount_${state}`],
    occupied: row[`occupied_statusCount_${state}`],
  }))
  // The order matters: the server's total replaces the sum of the four states that `countWorks()`
  // returns as `overallCount`.
  return {
    ...countWorks(works),
    overallCount: Number(row.overallCount ?? 0),
    outOfOrder: Number(row.outOfOrder ?? 0),
    outOfService: Number(row.outOfService ?? 0),
  }
}

/**
 * Decides both which endpoint is asked and how its answer is read, so `requests` and `render` have
 * to use the same check.
 */
const countsRooms = ({ type }: ChartContext) => type === 'workUnit'

/** Chart of today's rooms by status. Depending on `type`, it counts the rooms themselves or the work in them. */
const workStatus: ChartDescription<[{ result: WorkCounts[] | UnitCounts[] }, OperationsConfig]> = {
  loadMore: loadOperationsConfig,
  requests(context) {
    const { quorlID, routineType = 'housekeeping' } = context
    if (countsRooms(context)) return [{ path: 'housekeeping/workUnit/statistics', body: { quorlID } }]
    // `getTime()` returns milliseconds, while the request takes seconds.
    const day = dayToDate(today()).getTime() / 1000
    return [{ path: 'housekeeping/work/statistics', body: { routineType, day, userID: null, quorlID } }]
  },
  render([{ result }, config], context) {
    // Room counts are read from the first row alone. If the list is empty, `countUnits()` falls
    // back to an empty row, whose total of 0 ends in no chart.
    const counts = countsRooms(context) ? countUnits(result[0] as UnitCounts) : countWorks(result as WorkCounts[])
    if (!counts.overallCount) return undefined

    const { routineType, splitOccupiedVacant, splitDirtyPickup } = context
    const { statusCount_cleanInspected: inspected = 0, statusCount_clean: clean = 0 } = counts
    // Clean rooms are ready, unless the chart is about inspections: then they still have to be inspected.
    const ready = routineType === 'inspection' ? inspected : inspected + clean
    // Only `countUnits()` sets these two. With 20 rooms, 5 inspected, 3 clean and 2 closed, the
    // centre shows 20 - 8 - 2 = 10, or 13 if the chart is about inspections.
    const closed = (counts.outOfOrder ?? 0) + (counts.outOfService ?? 0)
    return createChart(HousekeepingStatusStatisticModule, {
      predefinedStats: counts,
      config,
      options: { routineType, splitOccupiedVacant, splitDirtyPickup },
      diagramType: context.diagramType === 'pie' ? 'pie' : undefined,
      center: { value: counts.overallCount - ready - closed, text: lang.t('to go', 'housekeeping') },
    })
  },
}

interface WorkTimeAnswer {
  statusStatistics: { statusDate: string; diff: number | string }[]
}

/** Chart of how long all users together cleaned or inspected, over time. */
const workTime: ChartDescription<WorkTimeAnswer[]> = {
  // Sends one request per period. The grouping comes from the outer `context`, so that the
  // selected period and its comparison are both requested in the same units.
  requests: context =>
    requestContexts(context).map(({ routineType = 'housekeeping', start, end, quorlID }) => ({
      path: 'housekeeping/workTimeStatistics',
      body: { routineType, startDate: start, endDate: end, quorlID, groupBy: requestGrouping(context) },
    })),
  render(answers, context) {
    // The first answer belongs to the selected period. If that has no work, there is no chart,
    // even if the comparison has some.
    if (!answers[0]!.statusStatistics.length) return undefined
    // Maps each date to its seconds. `bucketValue()` looks up the bucket's key there, and adds up
    // single days if the key is missing.
    const secondsOf = bucketValue(({ statusStatistics }: WorkTimeAnswer) =>
      Object.fromEntries(statusStatistics.map(({ statusDate, diff }) => [statusDate, Number(diff)])),
    )
    // 5400 seconds become 90 minutes. Less than 30 seconds round to 0, so such a bucket stays
    // empty too.
    const durationSeries = {
      name: lang.t('Duration in minutes', 'statistic'),
      color: '#a8c45c',
      comparisonColor: '#e2eba0',
      // Leave days without work empty instead of showing 0 minutes.
      valueIn: (answer: WorkTimeAnswer, bucket: Bucket) => Math.round(secondsOf(answer, bucket) / 60) || undefined,
    }
    return renderOverTime([durationSeries], context, answers)
  },
}

/** Value of `minDate` that requests all data. The server would take 0 for a missing value. */
const earliestTime = 0.002

/** Returns a function that requests these metrics, summed up over the days and hotels of a chart. */
const statisticsRequest =
  (metrics: string[]) =>
  ({ quorlIds, quorlID, start, endTime }: ChartContext) => [
    {
      path: 'qvStatistic/getStatistics',
      body: {
        quorls: quorlIds?.length ? quorlIds : [quorlID],
        types: metrics,
        period: 'day',
        sumTypes: true,
        groupQuorls: false,
        minDate: start ?? earliestTime,
        maxDate: endTime,
      } satisfies StatisticsQuery,
    },
  ]

/**
 * The steps 0, 10, 20 and so on up to 100. They form the metric names both in the request and when
 * reading the answer, so the two can't diverge.
 */
const accuracySteps = Array.from({ length: 11 }, (_, step) => 10 * step)

/** Returns a colour from red (`low`) over yellow to green (`high`). */
export function rampColor(value: number, low: number, high: number): string {
  // With -20 and 140 as limits, 0 is at 12.5 percent and gives `#ff4000`, 60 is in the middle and
  // gives `#ffff00`, and 100 is at 75 percent and gives `#80ff00`. The limits must differ and
  // `value` must lie between them, since the channels aren't clamped.
  const percent = ((value - low) / (high - low)) * 100
  // Up to the middle, green increases. From there on, red decreases.
  const [red, green] = percent < 50 ? [255, 5.1 * percent] : [510 - 5.1 * percent, 255]
  // Pads to two digits, since a channel such as 5 would otherwise shorten the colour code.
  const toHex = (channel: number) => Math.round(channel).toString(16).padStart(2, '0')
  return `#${toHex(red)}${toHex(green)}00`
}

/** Chart of how many rooms got which result in their inspection, from 0 to 100 percent. */
const accuracyRate: ChartDescription<[StatisticsAnswer, OperationsConfig]> = {
  loadMore: loadOperationsConfig,
  requests: statisticsRequest(accuracySteps.map(percent => `insp_AccuracyRate_${percent}`)),
  render([{ result }, config]) {
    const metrics = result as MetricValues
    const countOf = (percent: number) => Number(metrics[`insp_AccuracyRate_${percent}`] ?? 0)
    // `filter(countOf)` drops the steps with a count of 0. The ramps reach beyond 0 and 100, so no
    // step gets pure red or green. The edge has the wider ramp and is closer to yellow: for 0
    // percent it is `#ff7400`.
    const rows = accuracySteps.filter(countOf).map(percent => ({
      name: `${formatPercent(percent, lang.locale())} ${config.translateWorkUnitStatus('clean')}`,
      values: [countOf(percent)],
      paint: { color: ColorLuminance(rampColor(percent, -20, 140), 0.3), edge: rampColor(percent, -50, 170) },
    }))
    return rows.length ? createChart(RingChart, { isPale: true, chart: singleSeriesChart(rows) }) : undefined
  },
}

/** Chart of the number of rooms that were cleaned and inspected. */
const cleanedInspected: ChartDescription<[StatisticsAnswer, OperationsConfig]> = {
  loadMore: loadOperationsConfig,
  requests: statisticsRequest(['numCleanRooms', 'numInspectedRooms']),
  render([{ result }, { colors }]) {
    const metrics = result as MetricValues
    // Only an answer without any metric hides the chart. If metrics are there but 0, the bars are
    // shown with 0.
    if (!Object.keys(metrics).length) return undefined
    // The grey applies if the config has no colour for the state.
    const rowOf = (name: string, metric: string, color = '#7f8b99') => ({
      name,
      values: [Number(metrics[metric] ?? 0)],
      paint: edgedStyle(color),
    })
    const rows = [
      rowOf(lang.t('Total rooms cleaned', 'statistic'), 'numCleanRooms', colors.inspection_pending),
      rowOf(lang.t('Total rooms inspected', 'statistic'), 'numInspectedRooms', colors.done),
    ]
    return createChart(BarChart, { chart: singleSeriesChart(rows) })
  },
}

export default { workStatus, workTime, accuracyRate, cleanedInspected }
