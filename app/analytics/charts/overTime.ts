import { formatDate, onDay } from '@/core/time/dates.ts'
import { getDateFormat } from '@/core/house/quorlGlobals.ts'
import { lang } from '@/i18n/lang.ts'
import BarChart from '@/ui/charts/BarChart.vue'
import LineChart from '@/ui/charts/LineChart.vue'
import type { Stretch } from '@api/analytics/stretches.ts'
import { drawn, type Drawing } from './chartDescription.ts'
import type { ChartPlace } from './chartPlace.ts'
import { comparedPlace, daysText } from './compared.ts'
import { courseOf, type Course, type Moment } from './courseOf.ts'
import { bucketsBeside, sizeFor, timeBuckets, type Bucket } from './timeBuckets.ts'

/** Upright bars have room for their numbers. */
const mostBars = 7

/** How some days are called: in full, and on the axis. */
function namesOf(size: Stretch, { key, first }: Bucket, count: number) {
  const [number, year] = key.split('.')
  if (size === 'week') {
    const week = lang.t('CW %number', 'statistic', { '%number': number! }).replace(' ', '\u00A0')
    return { name: `${week} ${year}`, short: week }
  }
  if (size !== 'day') return { name: key }
  const date = onDay(first)
  const weekday = lang.dayShort(date.getDay())!
  const pattern = getDateFormat().formats.date
  return {
    name: `${weekday} ${formatDate(date, pattern)}`,
    short: count > mostBars + 1 ? formatDate(date, pattern.replace(/[^DM.]?Y+[^DM.]?/i, '')) : weekday,
  }
}

/** What is compared has an answer of its own, unless it lies in the days that show anyway. */
export function placesOverTime(place: ChartPlace): ChartPlace[] {
  const other = comparedPlace(place)
  const { first, last } = place.span
  const isInside = other && other.quorlID === place.quorlID && other.span.first >= first && other.span.last <= last
  return other && !isInside ? [place, other] : [place]
}

/** By what the server is to put days together. Those that are compared are no weeks of the calendar. */
export const groupingOf = (place: ChartPlace): Stretch =>
  placesOverTime(place)[1] ? 'day' : sizeFor(place.groupBy, place.span)

/** By day, week, month or year. A day that is compared with another one is marked, and so is the other. */
export function overTime<Answer>(
  courses: Course<Answer, Bucket & Moment>[],
  place: ChartPlace,
  answers: Answer[],
): Drawing {
  const { groupBy, span, startDateCompare, endDateCompare, endDate } = place
  const size = sizeFor(groupBy, span)
  const marked = startDateCompare === endDateCompare ? [startDateCompare, endDate] : []
  const chart = courseOf(courses, placesOverTime(place), answers, one =>
    one === place
      ? timeBuckets(size, span).map((bucket, _, { length }) => ({
          ...bucket,
          ...namesOf(size, bucket, length),
          isMarked: startDateCompare !== undefined && marked.includes(bucket.key),
        }))
      : bucketsBeside(size, span, one.span).map(bucket => ({ ...bucket, name: daysText(bucket) })),
  )
  if (place.hideTotal) chart.total = undefined
  return chart.rows.length > mostBars || courses.length < 2
    ? drawn(LineChart, { chart })
    : drawn(BarChart, { isUpright: true, chart })
}
