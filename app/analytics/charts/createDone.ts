import { formatDate, onDay } from '@/core/time/dates.ts'
import { user } from '@/core/session/user.ts'
import { lang } from '@/i18n/lang.ts'
import { edged, plain, type ChartRow } from '@/ui/charts/chart.ts'
import type { CompareCountAnswer, Counts } from '@api/figures/entryCharts.ts'
import type { Stretch } from '@api/figures/stretches.ts'
import type { ChartDescription } from './chartDescription.ts'
import type { ChartPlace } from './chartPlace.ts'
import { sizeFor, timeBuckets, valueIn, type Bucket } from './timeBuckets.ts'

const sumOf = (counts: Counts) => Object.values(counts).reduce<number>((sum, count) => sum + Number(count), 0)
const isRing = ({ groupBy, sumDiagType, includeDone }: ChartPlace) => !groupBy && !sumDiagType && !includeDone
const countsDone = (place: ChartPlace) => place.includeDone ?? (isRing(place) ? undefined : true)

/** The names of some days: in full, and for the axis. */
export function namesOf(size: Stretch, { key, first }: Bucket, count: number): Pick<ChartRow, 'name' | 'short'> {
  const [number, year] = key.split('.')
  if (size === 'week') {
    const week = `${lang.t('CW', 'statistic')}${number}`
    return { name: `${week} ${year}`, short: week }
  }
  if (size !== 'day') return { name: key }
  const date = onDay(first)
  const pattern = user.getDateFormat().formats.date
  return {
    name: `${lang.dayShort(date.getDay())} ${formatDate(date, pattern)}`,
    short: count > 8 ? formatDate(date, pattern.replace(/[^DM.]?Y+[^DM.]?/i, '')) : lang.dayShort(date.getDay()),
  }
}

/** How many entries came up and how many were done: over time, or in all. */
export const createDone: ChartDescription<[CompareCountAnswer]> = {
  ask: place => [
    {
      path: 'tmStatistic/getCompareCountForDoneTasks',
      body: {
        type: place.entryType,
        start: place.start,
        end: place.end,
        quorlID: place.quorlID,
        groupBy: place.groupBy ? sizeFor(place.groupBy, place.span) : 'year',
        includeDoneInTimespan: countsDone(place),
      },
    },
  ],
  draw([{ statsCreated, statsDone }], place) {
    const [created, done] = [sumOf(statsCreated), sumOf(statsDone)]
    if (!created && !done) return undefined
    const opens = (days?: Bucket) => [
      place.listOf({ state: 'done', includeDoneInTimespan: countsDone(place) }, days),
      place.listOf({ showDone: 1 }, days),
    ]
    const names = { created: lang.t('Created', 'statistic'), done: lang.t('Done', 'statistic') }
    const [openDone, openCreated] = opens()

    if (!place.groupBy) {
      const [first, last] = [edged('#DC3912'), edged('#109618')]
      const doneRow = { name: names.done, values: [done], paint: last, opens: [openDone] }
      const rows = isRing(place)
        ? [
            {
              name: lang.t('Not done', 'statistic'),
              values: [Math.max(0, created - done)],
              paint: first,
              opens: [place.listOf()],
            },
            doneRow,
          ]
        : [
            { name: names.created, values: [created], paint: { ...first, isFrame: true }, opens: [openCreated] },
            doneRow,
          ]
      return { shape: isRing(place) ? 'ring' : 'bars', chart: plain(rows) }
    }

    const size = sizeFor(place.groupBy, place.span)
    const buckets = timeBuckets(size, place.span)
    return {
      ...(buckets.length > 7 ? { shape: 'lines' } : { shape: 'bars', isUpright: true }),
      chart: {
        series: [
          { name: names.done, color: '#a8c45c' },
          { name: names.created, color: '#97BBCD', isFrame: true },
        ],
        total: { name: lang.t('Total', 'statistic'), values: [done, created], opens: opens() },
        rows: buckets.map(bucket => ({
          ...namesOf(size, bucket, buckets.length),
          values: [statsDone, statsCreated].map(counts => Number(valueIn(counts, bucket) ?? 0)),
          opens: opens(bucket),
        })),
      },
    }
  },
}
