import { timeSpan } from '@/core/time/relativeTime.ts'
import { lang } from '@/i18n/lang.ts'
import BarChart from '@/ui/charts/BarChart.vue'
import { edged, partsOfWhole, plain } from '@/ui/charts/chart.ts'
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
import { percentText } from '@api/numbers.ts'
import { drawn, type ChartDescription } from './chartDescription.ts'
import type { ChartPlace } from './chartPlace.ts'
import { comparedPlace } from './compared.ts'
import { courseOf } from './courseOf.ts'
import { valueIn } from './timeBuckets.ts'

/** What most charts of entries ask for. */
const entriesAsked = ({ entryType, startDate, endDate, quorlID, includeDone }: ChartPlace): EntryDaysRequest => ({
  type: entryType,
  minDate: startDate,
  maxDate: endDate,
  quorlID,
  includeDoneInTimespan: includeDone,
})

/** "8 hours", "3 days" */
const formatDuration = (hours: number): string =>
  Number.isInteger(hours / 24) ? timeSpan(hours / 24, 'day') : timeSpan(hours, 'hour')

/** After two days, nobody counts hours. */
const doneIn = (hours: number) =>
  lang.t('%time until done', 'statistic', {
    '%time': hours < 48 ? timeSpan(Math.max(1, Math.round(hours)), 'hour') : timeSpan(Math.round(hours / 24), 'day'),
  })

export const priorityCount: ChartDescription<[PriorityAnswer]> = {
  ask: place => [{ path: 'tmStatistic/repairsByPriority', body: entriesAsked(place) }],
  draw: ([{ res }], { includeDone, hideTimeTable, listOf }) =>
    res.length
      ? drawn(BarChart, {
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
                note: hours && !hideTimeTable ? doneIn(hours) : undefined,
                values: [Number(row['Anzahl erledigt']), Number(row.Anzahl)],
                opens: [
                  listOf({ ...priority, state: 'done', includeDoneInTimespan: includeDone && 1 }),
                  listOf({ ...priority, showDone: 1 }),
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

const placesOfHours = (place: ChartPlace) => [place, place.mode ? undefined : comparedPlace(place)].filter(one => !!one)

export const createHours: ChartDescription<(HoursAnswer & CompareCountAnswer)[]> = {
  ask: place =>
    placesOfHours(place).map(asked => ({
      path: `tmStatistic/${hourPaths[place.mode ?? 'both']}`,
      body: entriesAsked(asked),
    })),
  draw(answers, place) {
    const courses = [
      {
        mode: 'created',
        name: lang.t('Created', 'statistic'),
        color: '#418ab3',
        before: '#b1d1e3',
        isFrame: !place.mode,
      },
      { mode: 'done', name: lang.t('Done', 'statistic'), color: '#a6b727', before: '#e2eba0' },
    ].map(({ mode, ...course }) => ({
      ...course,
      mode,
      valueIn: valueIn(
        ({ stats, statsCreated, statsDone }: HoursAnswer & CompareCountAnswer) =>
          stats ?? (mode === 'done' ? statsDone : statsCreated),
      ),
    }))
    const chart = courseOf(
      courses.filter(({ mode }) => !place.mode || mode === place.mode),
      placesOfHours(place),
      answers,
      () => hours,
    )
    return chart.rows.some(({ values }) => values.some(Boolean)) ? drawn(LineChart, { chart }) : undefined
  },
}

export const doneTime: ChartDescription<[DoneTimeAnswer]> = {
  ask: place => [{ path: 'tmStatistic/doneTimePercent', body: entriesAsked(place) }],
  draw: ([{ doneAfterTime }]) =>
    doneAfterTime.length
      ? drawn(BarChart, {
          chart: {
            ...plain(
              doneAfterTime.map(({ timeInHours, donePercent }) => ({
                name: formatDuration(timeInHours),
                values: [donePercent],
                paint: edged('#109618'),
              })),
            ),
            most: 100,
            textOf: value => percentText(value, lang.locale()),
          },
        })
      : undefined,
}

export const tmStates: ChartDescription<[StatesAnswer]> = {
  ask: ({ entryType, start, end, quorlID, hideDone, hideInDispatch }) => [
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
  draw([{ data, center }], { hideDone, listOf }) {
    const opens = (filter: object) => listOf({ ...filter, sort: 'newestState' })
    const rows = data
      .filter(({ value, label, color }) => Number(value) && label && color)
      .map(({ state, label, value, color }) => ({
        name: label,
        values: [Number(value)],
        paint: edged(color),
        opens: [opens({ state })],
      }))
    return data.length
      ? drawn(RingChart, {
          chart: partsOfWhole(rows),
          center: { value: center, opens: opens({ showDone: hideDone ? undefined : 1 }) },
        })
      : undefined
  },
}
