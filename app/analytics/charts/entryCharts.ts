import { quorls } from '@/core/house/quorls.ts'
import { lang } from '@/i18n/lang.ts'
import { edged, plain, totalOf, type ChartSeries } from '@/ui/charts/chart.ts'
import type {
  CompareCountAnswer,
  Counts,
  DoneTimeAnswer,
  EntryDaysRequest,
  HoursAnswer,
  PriorityAnswer,
  StatesAnswer,
} from '@api/figures/entryCharts.ts'
import type { ChartDescription } from './chartDescription.ts'
import type { ChartPlace } from './chartPlace.ts'

/** What most charts of entries ask for. */
export const entriesAsked = ({
  entryType,
  startDate,
  endDate,
  quorlID,
  includeDone,
}: ChartPlace): EntryDaysRequest => ({
  type: entryType,
  minDate: startDate,
  maxDate: endDate,
  quorlID,
  includeDoneInTimespan: includeDone,
})

/** "8 hours", "3 days" */
export function formatDuration(hours: number): string {
  const days = hours / 24
  return Number.isInteger(days)
    ? `${days} ${days === 1 ? lang.t('day', 'statistic') : lang.t('days', 'statistic')}`
    : `${lang.amount(hours)} ${hours === 1 ? lang.t('hour', 'statistic') : lang.t('hours', 'statistic')}`
}
/** After two days, nobody counts hours. */
function doneIn(hours: number): string {
  const [days, whole] = [Math.round(hours / 24), Math.max(1, Math.round(hours))]
  return lang.t('done in %time', 'statistic', {
    '%time':
      hours < 48
        ? lang.tn('one hour', '%count hours', whole, 'mobileApp', { '%count': whole })
        : lang.tn('%count day', '%count days', days, 'mobileApp', { '%count': days }),
  })
}

export const priorityCount: ChartDescription<[PriorityAnswer]> = {
  ask: place => [{ path: 'tmStatistic/repairsByPriority', body: entriesAsked(place) }],
  draw: ([{ res }], { includeDone, hideTimeTable, listOf }) =>
    res.length
      ? {
          shape: 'bars',
          isApart: includeDone,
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
                  listOf({ ...priority, state: 'done', includeDoneInTimespan: includeDone }),
                  listOf({ ...priority, showDone: 1 }),
                ],
              }
            }),
          },
        }
      : undefined,
}

const hours = Array.from({ length: 24 }, (_, hour) => String(hour).padStart(2, '0'))
const hourPaths = { created: 'createHoursExport', done: 'doneByTime', both: 'createDoneHoursOfDay' }

interface Line {
  series: ChartSeries
  counts: Counts
}

/** The other days or hotel beside which a chart shows its own. */
function compared(place: ChartPlace): ChartPlace | undefined {
  const { startDateCompare, endDateCompare, quorlIdCompare, quorlID, mode } = place
  if (mode || !(startDateCompare || endDateCompare)) return undefined
  return { ...place, startDate: startDateCompare, endDate: endDateCompare, quorlID: quorlIdCompare || quorlID }
}

/** Tells apart what is compared: by hotel, by days, or by both. */
function whichOf({ quorlID, startDate, endDate }: ChartPlace, other?: ChartPlace): string {
  if (!other) return ''
  const parts = [
    quorlID !== other.quorlID && quorls.getName(quorlID),
    (startDate !== other.startDate || endDate !== other.endDate) && `${startDate ?? ''} - ${endDate ?? ''}`,
  ]
  return `: ${parts.filter(Boolean).join(' ')}`
}

export const createHours: ChartDescription<[HoursAnswer | CompareCountAnswer, (HoursAnswer | CompareCountAnswer)?]> = {
  ask: place =>
    [place, compared(place)].flatMap(asked =>
      asked ? [{ path: `tmStatistic/${hourPaths[place.mode ?? 'both']}`, body: entriesAsked(asked) }] : [],
    ),
  draw([now, before], place) {
    const other = compared(place)
    const created = { name: lang.t('Created', 'statistic'), isFrame: true }
    const done = { name: lang.t('Done', 'statistic') }
    const pairOf = (
      answer: HoursAnswer | CompareCountAnswer,
      which: string,
      colors: [string, string],
      isBefore = false,
    ): Line[] =>
      'stats' in answer
        ? [
            {
              counts: answer.stats,
              series: { name: place.mode === 'done' ? done.name : created.name, color: colors[0] },
            },
          ]
        : [created, done].map((one, at) => ({
            counts: [answer.statsCreated, answer.statsDone][at]!,
            series: { ...one, name: one.name + which, color: colors[at]!, isBefore },
          }))
    const lines = pairOf(now, whichOf(place, other), ['#418ab3', '#a6b727'])
    if (lines.every(({ counts }) => !Object.keys(counts).length)) return undefined
    if (before && other) lines.push(...pairOf(before, whichOf(other, place), ['#b1d1e3', '#e2eba0'], true))
    const rows = hours.map(hour => ({
      name: `${hour}:00`,
      short: hour,
      values: lines.map(({ counts }) => Number(counts[hour] ?? 0)),
    }))
    return { shape: 'lines', chart: { series: lines.map(({ series }) => series), rows, total: totalOf(rows) } }
  },
}

export const doneTime: ChartDescription<[DoneTimeAnswer]> = {
  ask: place => [{ path: 'tmStatistic/doneTimePercent', body: entriesAsked(place) }],
  draw: ([{ doneAfterTime }]) =>
    doneAfterTime.length
      ? {
          shape: 'bars',
          chart: {
            ...plain(
              doneAfterTime.map(({ timeInHours, donePercent }) => ({
                name: formatDuration(timeInHours),
                values: [donePercent],
                paint: edged('#109618'),
              })),
            ),
            most: 100,
            textOf: value => `${lang.amount(Math.round(value))} %`,
          },
        }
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
  draw([{ data, center }], { listOf }) {
    const opens = (state?: string) => listOf({ state, sort: 'newestState' })
    const rows = data
      .filter(({ value, label, color }) => Number(value) && label && color)
      .map(({ state, label, value, color }) => ({
        name: label,
        values: [Number(value)],
        paint: edged(color),
        opens: [opens(state)],
      }))
    return data.length ? { shape: 'ring', chart: plain(rows), center: { value: center, opens: opens() } } : undefined
  },
}
