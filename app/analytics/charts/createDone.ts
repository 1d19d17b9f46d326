import { lang } from '@/i18n/lang.ts'
import BarChart from '@/ui/charts/BarChart.vue'
import { edged, partsOfWhole, plain } from '@/ui/charts/chart.ts'
import RingChart from '@/ui/charts/RingChart.vue'
import type { CompareCountAnswer, Counts } from '@api/analytics/entryCharts.ts'
import { drawn, type ChartDescription } from './chartDescription.ts'
import type { ChartPlace } from './chartPlace.ts'
import { groupingOf, overTime, placesOverTime } from './overTime.ts'
import { valueIn } from './timeBuckets.ts'

const sumOf = (counts: Counts) => Object.values(counts).reduce((sum, count) => sum + count, 0)
const isRing = ({ groupBy, sumDiagType, includeDone }: ChartPlace) => !groupBy && !sumDiagType && !includeDone
const countsDone = (place: ChartPlace) => place.includeDone ?? (isRing(place) ? undefined : true)

const listOfDone = (place: ChartPlace, days?: ChartPlace['span']) =>
  place.listOf({ state: 'done', includeDoneInTimespan: countsDone(place) && 1 }, days)
const listOfCreated = (place: ChartPlace, days?: ChartPlace['span']) => place.listOf({ showDone: 1 }, days)

/** How many entries came up and how many were done: over time, or in all. */
export const createDone: ChartDescription<CompareCountAnswer[]> = {
  ask: place =>
    (place.groupBy ? placesOverTime(place) : [place]).map(({ entryType, start, end, quorlID }) => ({
      path: 'tmStatistic/getCompareCountForDoneTasks',
      body: {
        type: entryType,
        start,
        end,
        quorlID,
        groupBy: place.groupBy ? groupingOf(place) : 'year',
        includeDoneInTimespan: countsDone(place),
      },
    })),
  draw(answers, place) {
    const [created, done] = [sumOf(answers[0]!.statsCreated), sumOf(answers[0]!.statsDone)]
    if (!created && !done) return undefined
    const names = { created: lang.t('Created', 'statistic'), done: lang.t('Done', 'statistic') }
    if (place.groupBy) {
      const courses = [
        {
          mode: 'done',
          name: names.done,
          color: '#a8c45c',
          before: '#e2eba0',
          valueIn: valueIn(({ statsDone }: CompareCountAnswer) => statsDone),
          opens: listOfDone,
        },
        {
          mode: 'created',
          name: names.created,
          color: '#97BBCD',
          before: '#b1d1e3',
          isFrame: !place.mode,
          valueIn: valueIn(({ statsCreated }: CompareCountAnswer) => statsCreated),
          opens: listOfCreated,
        },
      ]
      return overTime(
        courses.filter(({ mode }) => !place.mode || mode === place.mode),
        place,
        answers,
      )
    }
    const paint = edged('#DC3912')
    const open = {
      name: lang.t('Not done', 'statistic'),
      values: [Math.max(0, created - done)],
      opens: [place.listOf()],
    }
    const all = { name: names.created, values: [created], opens: [listOfCreated(place)] }
    const rows = [
      isRing(place) ? { ...open, paint } : { ...all, paint: { ...paint, isFrame: true } },
      { name: names.done, values: [done], opens: [listOfDone(place)], paint: edged('#109618') },
    ]
    return isRing(place) ? drawn(RingChart, { chart: partsOfWhole(rows) }) : drawn(BarChart, { chart: plain(rows) })
  },
}
