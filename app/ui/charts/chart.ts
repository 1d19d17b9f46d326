import { ColorLuminance, readableOnCard } from '@/core/colors.ts'
import { lang } from '@/i18n/lang.ts'
import { formatPercent } from '@api/numbers.ts'

/** Style of a bar, a slice or a line. */
export interface ChartStyle {
  color: string
  edge?: string
  /**
   * Draws an empty bar or a dashed line, for entries that were started but not finished. So they differ from finished
   * ones even without colours.
   */
  isFrame?: boolean
  isHatched?: boolean
  /** Whether the values are from the previous period. They are drawn as a mark across the bar, or as a thinner line. */
  isBefore?: boolean
}

export interface ChartSeries extends ChartStyle {
  name: string
}

/** Effect of a tap: opens this URL, or calls this function. */
export type Opens = string | (() => void)

/** A bar, a slice, or a point on the axis of a line chart. */
export interface ChartRow {
  name: string
  /** Short name for charts with little space. */
  short?: string
  note?: string
  /** One value for each series; undefined if it isn't known. */
  values: (number | undefined)[]
  /** Names of the values, if they belong to other days or places than the row. */
  names?: (string | undefined)[]
  /** Effect of a tap on each value. */
  opens?: (Opens | undefined)[]
  /** Style of this row, instead of that of the series. */
  paint?: ChartStyle
  /** Position on the axis, if the rows are not evenly spaced. */
  at?: number
  /** Text in front of the number. */
  sign?: string
  /** Whether the chart itself shows the number. */
  isMarked?: boolean
  /** Whether the row is highlighted. */
  isOwn?: boolean
}

/** The data of a chart. Screen readers get it as a table of rows and series. */
export interface Chart {
  series: ChartSeries[]
  rows: ChartRow[]
  /** The sum of all rows, shown with the names of the series. */
  total?: ChartRow
  /** Formats a number. */
  textOf?: (value: number) => string
  /** Maximum of the scale. By default, the largest value. */
  most?: number
}

/** Text in the middle of a ring chart. */
export interface ChartCenter {
  value: number | string
  text?: string
  opens?: Opens
}

export const numberText = ({ textOf = lang.amount }: Chart, value?: number) =>
  value === undefined ? '-' : textOf(value)

/** Describes a value: "Maximum, Done: 4". */
export function valueText(chart: Chart, row: ChartRow, series: number): string {
  const names = [row.names?.[series] || row.name, chart.series[series]!.name]
  return lang.labelled(lang.list(names), numberText(chart, row.values[series]))
}

/** Returns a style with a strong colour and a darker edge. */
export const edgedStyle = (edge: string): ChartStyle => ({ edge, color: ColorLuminance(edge, 0.3) })

const colors =
  '3366CC DC3912 FF9900 109618 990099 3B3EAC 0099C6 DD4477 66AA00 B82E2E 316395 994499 22AA99 AAAA11 6633CC E67300 8B0707 329262 5574A6 3B3EAC'.split(
    ' ',
  )
/** Returns a style for bars and slices that have no colour of their own. */
export const styleAt = (position: number) => edgedStyle(`#${colors[position % colors.length]}`)

/** Returns a readable colour for lines and edges. Those of the previous period are lighter. */
export const lineColor = ({ color, edge = color, isBefore }: ChartStyle) => readableOnCard(edge, isBefore ? 3 : 5.5)

export const paintStyle = (paint: ChartStyle) => ({
  fill: paint.isFrame ? 'none' : paint.color,
  stroke: paint.isFrame || paint.edge ? lineColor(paint) : undefined,
})

/**
 * Returns the values on an axis: about four round numbers, starting at or below `low`. Their distance is at least
 * `smallest`.
 */
export function scaleOf(low: number, high: number, smallest = 0): number[] {
  const minStep = Math.max((high - low || 1) / 4, smallest)
  // Round up to 1, 2 or 5, or ten times as much, and so on.
  const power = 10 ** Math.floor(Math.log10(minStep))
  const step = [1, 2, 5, 10].map(factor => factor * power).find(roundStep => roundStep >= minStep)!
  const firstIndex = Math.floor(low / step)
  const lastIndex = Math.ceil(high / step)
  return Array.from({ length: lastIndex - firstIndex + 1 }, (_, index) => (firstIndex + index) * step)
}

/** Returns a chart of rows with one number each. */
export const singleSeriesChart = (rows: ChartRow[]): Chart => ({ series: [{ name: '', color: '' }], rows })

/** Returns the sum of all rows. */
export function totalOf(rows: ChartRow[]): ChartRow {
  const sumOf = (series: number) => rows.reduce((sum, { values }) => sum + (values[series] ?? 0), 0)
  const seriesCount = rows[0]?.values.length ?? 0
  return {
    name: lang.t('Total', 'statistic'),
    values: Array.from({ length: seriesCount }, (_, series) => sumOf(series)),
  }
}

/** Returns a chart of parts of a whole, each with its percentage. */
export function partsOfWhole(rows: ChartRow[]): Chart {
  const total = totalOf(rows).values[0]!
  const rowsWithShares = rows.map(row => {
    const percent = Math.round((100 * (row.values[0] ?? 0)) / total)
    return { ...row, note: percent ? formatPercent(percent, lang.locale()) : undefined }
  })
  return singleSeriesChart(rowsWithShares)
}
