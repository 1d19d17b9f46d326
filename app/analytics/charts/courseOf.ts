import { lang } from '@/i18n/lang.ts'
import { totalOf, type Chart, type ChartRow, type ChartSeries } from '@/ui/charts/chart.ts'
import type { ChartPlace } from './chartPlace.ts'
import { whichOf } from './compared.ts'

/** A place on the axis: a day, a month, an hour. */
export interface Moment extends Pick<ChartRow, 'name' | 'short' | 'isMarked'> {
  key: string
}

/** One of the things whose course is drawn. */
export interface Course<Answer, At extends Moment> extends ChartSeries {
  /** The colour of the same on other days. */
  before?: string
  valueIn(answer: Answer, at: At): number | undefined
  opens?(place: ChartPlace, at?: At): string | undefined
}

/** How things went, and beside it how they went elsewhere or before: the first with the first, and so on. */
export function courseOf<Answer, At extends Moment>(
  courses: Course<Answer, At>[],
  places: ChartPlace[],
  answers: Answer[],
  momentsOf: (place: ChartPlace) => At[],
): Chart {
  const lines = places.flatMap((place, at) => {
    const moments = momentsOf(place)
    const which = whichOf(place, places[1 - at])
    return courses.map(course => ({ course, place, moments, which, answer: answers[at]!, isBefore: at > 0 }))
  })
  const rows = momentsOf(places[0]!).map(({ name, short, isMarked }, row) => ({
    name,
    short,
    isMarked,
    names: lines.map(({ moments }) => moments[row]?.name),
    values: lines.map(({ course, moments, answer }) => moments[row] && course.valueIn(answer, moments[row])),
    opens: lines.map(({ course, place, moments }) => moments[row] && course.opens?.(place, moments[row])),
  }))
  return {
    series: lines.map(({ course: { name, color, before = color, isFrame }, which, isBefore }) => ({
      name: lang.labelled(name, which),
      color: isBefore ? before : color,
      edge: isBefore ? color : undefined,
      isFrame,
      isBefore,
    })),
    rows,
    // Of a single thing, its latest number says more, but two are compared as a whole.
    total: lines[1] && {
      ...totalOf(rows),
      // Other days may have been more than there are rows.
      values: lines.map(({ course, moments, answer }) =>
        moments.reduce((sum, at) => sum + (course.valueIn(answer, at) ?? 0), 0),
      ),
      opens: lines.map(({ course, place }) => course.opens?.(place)),
    },
  }
}
