import type { CategoryTree } from '@/core/org/trees.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { edgedStyle, styleAt, singleSeriesChart, type Chart } from '@/ui/charts/chart.ts'
import type { Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import type { ChartContext } from './chartContext.ts'

/**
 * Number of entries at a tree node, or with the same free text. Free text has no ID, and also counts for the root node.
 */
export interface NodeCount {
  ID?: Id
  Anzahl: number | string
  Ort?: string
  Typ?: string
}

const isByLocation = ({ type }: ChartContext) => type?.toLowerCase() === 'location'
const isByType = ({ type }: ChartContext) => type?.toLowerCase() === 'type'

/**
 * Returns the part of the endpoint's name that says what to count by. The types of a custom tool are stored as one of
 * its trees.
 */
export function countMethod(context: ChartContext) {
  if (isByLocation(context)) return 'location'
  return context.tool ? 'tree' : 'type'
}

export const countRequest = (context: ChartContext) => ({
  type: context.entryType,
  minDate: context.startDate,
  maxDate: context.endDate,
  quorlID: context.quorlID,
  treeKey: countMethod(context) === 'tree' && !isByType(context) ? context.type : undefined,
})

/**
 * Returns the URL of the entry list for a tree node, including the nodes below it unless `nodeOnly` is set. Undefined
 * for free text, which has no node.
 */
export function nodeListUrl(context: ChartContext, ID: Id | undefined, nodeOnly?: 1) {
  const hasNode = Number(ID) > 0
  if (!hasNode) return undefined
  return context.listUrl({ [`${treeInUrl(context)}ID`]: ID, nodeOnly, showDone: 1 })
}

/** Returns the name of the tree that the list can be filtered by. */
function treeInUrl(context: ChartContext): string | undefined {
  const { tool, type } = context
  if (isByLocation(context)) return 'location'
  if (!tool) return 'category'
  return (isByType(context) && tool.categoryTreeKey) || type
}

export const freeTextLabel = (context: ChartContext) =>
  isByLocation(context) ? lang.t('Manual locations', 'statistic') : lang.t('Manual types', 'statistic')

/** Returns the heading of the chart with the most frequent locations or types. */
export function topLabel(context: ChartContext): string {
  if (isByLocation(context)) return lang.t('Top locations', 'statistic')
  const tree = isByType(context) ? undefined : context.tool?.trees?.find(({ key }) => key === context.type)
  if (!tree) return lang.t('Top types', 'statistic')
  return lang.t('Top %type', 'statistic', { '%type': tree.labelPlural ?? lang.t(tree.key, 'tmTool') })
}

export interface Branch {
  node: CategoryTreeNode
  count: number
}

type Paths = Pick<CategoryTree, 'getPath'>

/**
 * Counts the entries of each child node, including those on deeper levels, in tree order. Children with the same name
 * are merged.
 */
export function branchesOf(node: CategoryTreeNode, counted: NodeCount[], tree: Paths): Branch[] {
  const branchesByName = new Map<string, Branch>()
  for (const child of node.children ?? []) {
    const isInside = ({ ID }: NodeCount) => ID && tree.getPath(ID)?.some(ancestor => sameId(ancestor.ID, child.ID))
    const countsInside = counted.filter(isInside)
    if (!countsInside.length) continue
    const count = sumOf(countsInside)
    const sameName = branchesByName.get(child.name)
    if (sameName) sameName.count += count
    else branchesByName.set(child.name, { node: child, count })
  }
  return [...branchesByName.values()]
}

const sumOf = (counts: NodeCount[]) => counts.reduce((sum, { Anzahl }) => sum + Number(Anzahl), 0)

const maxBars = 20

/** Returns the first rows, and one more row named "Other" with the sum of all remaining rows. */
export function topRows(counted: NodeCount[], maxEntries = 10): NodeCount[] {
  const visibleCount = Math.min(maxEntries, maxBars) - 1
  const remainingRows = counted.slice(visibleCount)
  if (!remainingRows.length) return counted
  const otherRow = { Anzahl: sumOf(remainingRows), Typ: lang.t('Other', 'statistic') }
  return [...counted.slice(0, visibleCount), otherRow]
}

/**
 * Builds a bar chart of the top rows. The sum of all other rows is shown as a number without a bar, since it may exceed
 * all named rows.
 */
export function topChart(counted: NodeCount[], context: ChartContext): Chart {
  const topCounts = topRows(counted, context.maxEntries)
  const rows = topCounts.map(({ ID, Anzahl, Ort, Typ }, position) => ({
    name: Ort ?? Typ ?? '',
    values: [Number(Anzahl)],
    paint: ID === undefined ? { color: 'none' } : styleAt(position),
    opens: [nodeListUrl(context, ID, 1)],
  }))
  const countsWithBar = topCounts.filter(({ ID }) => ID !== undefined)
  return { ...singleSeriesChart(rows), most: Math.max(...countsWithBar.map(({ Anzahl }) => Number(Anzahl))) }
}
export const freeTextPaint = edgedStyle('#cccccc')
