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
export const countMethod = (context: ChartContext) =>
  isByLocation(context) ? 'location' : context.tool ? 'tree' : 'type'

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
  const tree = isByLocation(context)
    ? 'location'
    : !context.tool
      ? 'category'
      : (isByType(context) && context.tool.categoryTreeKey) || context.type
  return Number(ID) > 0 ? context.listUrl({ [`${tree}ID`]: ID, nodeOnly, showDone: 1 }) : undefined
}

export const freeTextLabel = (context: ChartContext) =>
  isByLocation(context) ? lang.t('Manual locations', 'statistic') : lang.t('Manual types', 'statistic')

export function topLabel(context: ChartContext): string {
  if (isByLocation(context)) return lang.t('Top locations', 'statistic')
  const tree = isByType(context) ? undefined : context.tool?.trees?.find(({ key }) => key === context.type)
  return tree
    ? lang.t('Top %type', 'statistic', { '%type': tree.labelPlural ?? lang.t(tree.key, 'tmTool') })
    : lang.t('Top types', 'statistic')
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
  const branches = new Map<string, Branch>()
  for (const child of node.children ?? []) {
    const inside = counted.filter(({ ID }) => ID && tree.getPath(ID)?.some(one => sameId(one.ID, child.ID)))
    if (!inside.length) continue
    const count = inside.reduce((sum, { Anzahl }) => sum + Number(Anzahl), 0)
    const sameName = branches.get(child.name)
    if (sameName) sameName.count += count
    else branches.set(child.name, { node: child, count })
  }
  return [...branches.values()]
}

const maxBars = 20

/** Returns the first rows, and one more row named "Other" with the sum of all remaining rows. */
export function topRows(counted: NodeCount[], maxEntries = 10): NodeCount[] {
  const visibleCount = Math.min(maxEntries, maxBars) - 1
  const remaining = counted.slice(visibleCount)
  if (!remaining.length) return counted
  const Anzahl = remaining.reduce((sum, one) => sum + Number(one.Anzahl), 0)
  return [...counted.slice(0, visibleCount), { Anzahl, Typ: lang.t('Other', 'statistic') }]
}

/**
 * Builds a bar chart of the top rows. The sum of all other rows is shown as a number without a bar, since it may exceed
 * all named rows.
 */
export function topChart(counted: NodeCount[], context: ChartContext): Chart {
  const rows = topRows(counted, context.maxEntries)
  const namedRows = rows.filter(({ ID }) => ID !== undefined)
  return {
    ...singleSeriesChart(
      rows.map(({ ID, Anzahl, Ort, Typ }, at) => ({
        name: Ort ?? Typ ?? '',
        values: [Number(Anzahl)],
        paint: ID === undefined ? { color: 'none' } : styleAt(at),
        opens: [nodeListUrl(context, ID, 1)],
      })),
    ),
    most: Math.max(...namedRows.map(({ Anzahl }) => Number(Anzahl))),
  }
}
export const freeTextPaint = edgedStyle('#cccccc')
