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

type Count = number | string | undefined

interface WorkCounts {
  workStatus: string
  vacant?: Count
  occupied?: Count
  unassigned_vacant?: Count
  unassigned_occupied?: Count
}
type UnitCounts = Record<string, Count>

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
  const counts: Record<string, number> = { overallCount: 0 }
  function add(state: string | undefined, vacant: Count = 0, occupied: Count = 0) {
    if (!state) return
    const parts = { '': Number(vacant) + Number(occupied), vacant_: Number(vacant), occupied_: Number(occupied) }
    for (const [guest, count] of Object.entries(parts)) {
      counts[`${guest}statusCount_${state}`] = (counts[`${guest}statusCount_${state}`] ?? 0) + count
    }
  }
  for (const { workStatus, vacant = 0, occupied = 0, unassigned_vacant, unassigned_occupied } of rows) {
    counts.overallCount! += Number(vacant) + Number(occupied)
    add(roomStates[workStatus], vacant, occupied)
    add('unassigned', unassigned_vacant, unassigned_occupied)
  }
  return counts
}

const workStatusOfRoom = { dirty: 'open', pickup: 'rework', clean: 'inspection_pending', inspected: 'done' }

/** Converts the server's room counts to the same format as `countWorks()`. */
function countUnits(row: UnitCounts = {}): HousekeepingStatusCounts {
  const works = Object.entries(workStatusOfRoom).map(([state, workStatus]) => ({
    workStatus,
    vacant: row[`vacant_statusCount_${state}`],
    occupied: row[`occupied_statusCount_${state}`],
  }))
  const [overallCount, outOfOrder, outOfService] = [row.overallCount, row.outOfOrder, row.outOfService].map(count =>
    Number(count ?? 0),
  )
  return { ...countWorks(works), overallCount, outOfOrder, outOfService }
}

const countsRooms = ({ type }: ChartContext) => type === 'workUnit'

const workStatus: ChartDescription<[{ result: WorkCounts[] | UnitCounts[] }, OperationsConfig]> = {
  loadMore: loadOperationsConfig,
  requests: context => [
    countsRooms(context)
      ? { path: 'housekeeping/workUnit/statistics', body: { quorlID: context.quorlID } }
      : {
          path: 'housekeeping/work/statistics',
          body: {
            routineType: context.routineType ?? 'housekeeping',
            day: dayToDate(today()).getTime() / 1000,
            userID: null,
            quorlID: context.quorlID,
          },
        },
  ],
  render([{ result }, config], context) {
    const counts = countsRooms(context) ? countUnits(result[0] as UnitCounts) : countWorks(result as WorkCounts[])
    const { routineType, splitOccupiedVacant, splitDirtyPickup } = context
    const ready =
      (counts.statusCount_cleanInspected ?? 0) + (routineType === 'inspection' ? 0 : (counts.statusCount_clean ?? 0))
    const closed = (counts.outOfOrder ?? 0) + (counts.outOfService ?? 0)
    return counts.overallCount
      ? createChart(HousekeepingStatusStatisticModule, {
          predefinedStats: counts,
          config,
          options: { routineType, splitOccupiedVacant, splitDirtyPickup },
          diagramType: context.diagramType === 'pie' ? 'pie' : undefined,
          center: { value: counts.overallCount - ready - closed, text: lang.t('to go', 'housekeeping') },
        })
      : undefined
  },
}

interface WorkTimeAnswer {
  statusStatistics: { statusDate: string; diff: number | string }[]
}

const workTime: ChartDescription<WorkTimeAnswer[]> = {
  requests: context =>
    requestContexts(context).map(({ routineType = 'housekeeping', start, end, quorlID }) => ({
      path: 'housekeeping/workTimeStatistics',
      body: { routineType, startDate: start, endDate: end, quorlID, groupBy: requestGrouping(context) },
    })),
  render(answers, context) {
    const secondsOf = bucketValue(({ statusStatistics }: WorkTimeAnswer) =>
      Object.fromEntries(statusStatistics.map(({ statusDate, diff }) => [statusDate, Number(diff)])),
    )
    const durationSeries = {
      name: lang.t('Duration in minutes', 'statistic'),
      color: '#a8c45c',
      comparisonColor: '#e2eba0',
      // Leave days without work empty instead of showing 0 minutes.
      valueIn: (answer: WorkTimeAnswer, at: Bucket) => Math.round(secondsOf(answer, at) / 60) || undefined,
    }
    return answers[0]!.statusStatistics.length ? renderOverTime([durationSeries], context, answers) : undefined
  },
}

/** Value of `minDate` that requests all data. The server would take 0 for a missing value. */
const earliestTime = 0.002

const statisticsRequest =
  (types: string[]) =>
  ({ quorlIds, quorlID, start, endTime }: ChartContext) => [
    {
      path: 'qvStatistic/getStatistics',
      body: {
        quorls: quorlIds?.length ? quorlIds : [quorlID],
        types,
        period: 'day',
        sumTypes: true,
        groupQuorls: false,
        minDate: start ?? earliestTime,
        maxDate: endTime,
      } satisfies StatisticsQuery,
    },
  ]

const steps = Array.from({ length: 11 }, (_, step) => 10 * step)

/** Returns a colour from red (`low`) over yellow to green (`high`). */
export function rampColor(value: number, low: number, high: number): string {
  const percent = ((value - low) / (high - low)) * 100
  const channels = percent < 50 ? [255, 5.1 * percent] : [510 - 5.1 * percent, 255]
  return `#${channels.map(channel => Math.round(channel).toString(16).padStart(2, '0')).join('')}00`
}

const accuracyRate: ChartDescription<[StatisticsAnswer, OperationsConfig]> = {
  loadMore: loadOperationsConfig,
  requests: statisticsRequest(steps.map(step => `insp_AccuracyRate_${step}`)),
  render([{ result }, config]) {
    const metrics = result as MetricValues
    const rows = steps.flatMap(step => {
      const count = Number(metrics[`insp_AccuracyRate_${step}`] ?? 0)
      const paint = { color: ColorLuminance(rampColor(step, -20, 140), 0.3), edge: rampColor(step, -50, 170) }
      const name = `${formatPercent(step, lang.locale())} ${config.translateWorkUnitStatus('clean')}`
      return count ? [{ name, values: [count], paint }] : []
    })
    return rows.length ? createChart(RingChart, { isPale: true, chart: singleSeriesChart(rows) }) : undefined
  },
}

const cleanedInspected: ChartDescription<[StatisticsAnswer, OperationsConfig]> = {
  loadMore: loadOperationsConfig,
  requests: statisticsRequest(['numCleanRooms', 'numInspectedRooms']),
  render([{ result }, { colors }]) {
    const metrics = result as MetricValues
    const rowOf = (name: string, key: string, color = '#7f8b99') => ({
      name,
      values: [Number(metrics[key] ?? 0)],
      paint: edgedStyle(color),
    })
    return Object.keys(metrics).length
      ? createChart(BarChart, {
          chart: singleSeriesChart([
            rowOf(lang.t('Total rooms cleaned', 'statistic'), 'numCleanRooms', colors.inspection_pending),
            rowOf(lang.t('Total rooms inspected', 'statistic'), 'numInspectedRooms', colors.done),
          ]),
        })
      : undefined
  },
}

export default { workStatus, workTime, accuracyRate, cleanedInspected }
