import { ColorLuminance, readableOnCard } from '@/core/colors.ts'
import { lang } from '@/i18n/lang.ts'
import { percentText } from '@api/numbers.ts'

/** How a bar, a slice or a line is drawn. */
export interface Paint {
  color: string
  edge?: string
  /** What was only begun: an empty bar, a dashed line. So it stays apart from what is done without its colour, too. */
  isFrame?: boolean
  isHatched?: boolean
  /** The same at another time: a mark across the bar, a thinner line. */
  isBefore?: boolean
}

export interface ChartSeries extends Paint {
  name: string
}

/** What a tap does: it leads to an address, or does this. */
export type Opens = string | (() => void)

/** A bar or a slice, or a place on the axis of lines. */
export interface ChartRow {
  name: string
  /** Where there is little room. */
  short?: string
  note?: string
  /** One for each series; nothing where nothing is known. */
  values: (number | undefined)[]
  /** Where values belong to other days or places than the row: what each is called. */
  names?: (string | undefined)[]
  /** What a tap on each value does. */
  opens?: (Opens | undefined)[]
  /** In place of the paint of its series. */
  paint?: Paint
  /** Where it lies on the axis, when rows are not evenly apart. */
  at?: number
  /** Stands before the number. */
  sign?: string
  /** Is told in the drawing itself. */
  isMarked?: boolean
  /** Stands out among the others. */
  isOwn?: boolean
}

/** Figures as they are drawn: each chart is also a table of its rows and series. */
export interface Chart {
  series: ChartSeries[]
  rows: ChartRow[]
  /** All rows together: shown with the names of the series. */
  total?: ChartRow
  /** How a number is written. */
  textOf?: (value: number) => string
  /** Where the scale ends, if not with the largest value. */
  most?: number
}

/** In the middle of a ring. */
export interface ChartCenter {
  value: number | string
  text?: string
  opens?: Opens
}

export const numberText = ({ textOf = lang.amount }: Chart, value?: number) =>
  value === undefined ? '-' : textOf(value)

/** A value in words: "Maximum, Done: 4". */
export function valueText(chart: Chart, row: ChartRow, series: number): string {
  const names = [row.names?.[series] || row.name, chart.series[series]!.name]
  return lang.labelled(lang.list(names), numberText(chart, row.values[series]))
}

/** Strong colours get a darker edge. */
export const edged = (edge: string): Paint => ({ edge, color: ColorLuminance(edge, 0.3) })

const colors =
  '3366CC DC3912 FF9900 109618 990099 3B3EAC 0099C6 DD4477 66AA00 B82E2E 316395 994499 22AA99 AAAA11 6633CC E67300 8B0707 329262 5574A6 3B3EAC'.split(
    ' ',
  )
/** For bars and slices that have no colour of their own. */
export const paintAt = (position: number) => edged(`#${colors[position % colors.length]}`)

/** Lines and edges are told by their darkness: those of other days are lighter than those of now. */
export const lineColor = ({ color, edge = color, isBefore }: Paint) => readableOnCard(edge, isBefore ? 3 : 5.5)

export const paintStyle = (paint: Paint) => ({
  fill: paint.isFrame ? 'none' : paint.color,
  stroke: paint.isFrame || paint.edge ? lineColor(paint) : undefined,
})

/** Round values from the lowest on, about four of them, and no closer than `smallest`. */
export function scaleOf(low: number, high: number, smallest = 0): number[] {
  const rough = Math.max((high - low || 1) / 4, smallest)
  const power = 10 ** Math.floor(Math.log10(rough))
  const step = [1, 2, 5, 10].map(one => one * power).find(one => one >= rough)!
  const first = Math.floor(low / step)
  return Array.from({ length: Math.ceil(high / step) - first + 1 }, (_, at) => (first + at) * step)
}

/** Rows with one number each. */
export const plain = (rows: ChartRow[]): Chart => ({ series: [{ name: '', color: '' }], rows })

/** All rows together. */
export const totalOf = (rows: ChartRow[]): ChartRow => ({
  name: lang.t('Total', 'statistic'),
  values: (rows[0]?.values ?? []).map((_, at) => rows.reduce((sum, { values }) => sum + (values[at] ?? 0), 0)),
})

/** Parts of a whole, each with its share. */
export function partsOfWhole(rows: ChartRow[]): Chart {
  const whole = totalOf(rows).values[0]!
  const shareOf = ({ values }: ChartRow) => Math.round((100 * (values[0] ?? 0)) / whole)
  return plain(rows.map(row => ({ ...row, note: shareOf(row) ? percentText(shareOf(row), lang.locale()) : undefined })))
}
