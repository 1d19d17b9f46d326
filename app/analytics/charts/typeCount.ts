import type { TreeQuestions } from '@/core/house/trees.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { edged, paintAt, plain, type Chart } from '@/ui/charts/chart.ts'
import type { Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/house/trees.ts'
import type { ChartPlace } from './chartPlace.ts'

/** How many entries a place or a type has. What was typed by hand has no ID, and counts for the root of the tree. */
export interface NodeCount {
  ID?: Id
  Anzahl: number | string
  Ort?: string
  Typ?: string
}

const isByPlace = ({ type }: ChartPlace) => type?.toLowerCase() === 'location'
const isByType = ({ type }: ChartPlace) => type?.toLowerCase() === 'type'

/** How the server calls a way of counting: a tool's types are a tree like its others. */
export const wayOf = (place: ChartPlace) => (isByPlace(place) ? 'location' : place.tool ? 'tree' : 'type')

export const countAsked = (place: ChartPlace) => ({
  type: place.entryType,
  minDate: place.startDate,
  maxDate: place.endDate,
  quorlID: place.quorlID,
  treeKey: wayOf(place) === 'tree' && !isByType(place) ? place.type : undefined,
})

/** The entries of a place or type, where it is one of the tree; or those that are filed there and not below it. */
export function listOfNode(place: ChartPlace, ID: Id | undefined, nodeOnly?: 1) {
  const tree = isByPlace(place)
    ? 'location'
    : !place.tool
      ? 'category'
      : (isByType(place) && place.tool.categoryTreeKey) || place.type
  return Number(ID) > 0 ? place.listOf({ [`${tree}ID`]: ID, nodeOnly, showDone: 1 }) : undefined
}

export const typedLabel = (place: ChartPlace) =>
  isByPlace(place) ? lang.t('Manual locations', 'statistic') : lang.t('Manual types', 'statistic')

export function topLabel(place: ChartPlace): string {
  if (isByPlace(place)) return lang.t('Top locations', 'statistic')
  const tree = isByType(place) ? undefined : place.tool?.trees?.find(({ key }) => key === place.type)
  return tree
    ? lang.t('Top %type', 'statistic', { '%type': tree.labelPlural ?? lang.t(tree.key, 'tmTool') })
    : lang.t('Top types', 'statistic')
}

export interface Branch {
  node: CategoryTreeNode
  count: number
}

type Paths = Pick<TreeQuestions, 'getPath'>

/** What lies in each child of a node, in the order of the tree. Children of one name count as one. */
export function branchesOf(node: CategoryTreeNode, counted: NodeCount[], tree: Paths): Branch[] {
  const branches = new Map<string, Branch>()
  for (const child of node.children ?? []) {
    const inside = counted.filter(({ ID }) => ID && tree.getPath(ID)?.some(one => sameId(one.ID, child.ID)))
    if (!inside.length) continue
    const count = inside.reduce((sum, { Anzahl }) => sum + Number(Anzahl), 0)
    const known = branches.get(child.name)
    if (known) known.count += count
    else branches.set(child.name, { node: child, count })
  }
  return [...branches.values()]
}

const mostBars = 20

/** The first rows, and all others as one. */
export function topRows(counted: NodeCount[], maxEntries = 10): NodeCount[] {
  const shown = Math.min(maxEntries, mostBars) - 1
  const others = counted.slice(shown)
  if (!others.length) return counted
  const Anzahl = others.reduce((sum, one) => sum + Number(one.Anzahl), 0)
  return [...counted.slice(0, shown), { Anzahl, Typ: lang.t('Other', 'statistic') }]
}

/** The others together may be more than all that have a bar: they are told, not drawn. */
export function topChart(counted: NodeCount[], place: ChartPlace): Chart {
  const rows = topRows(counted, place.maxEntries)
  const named = rows.filter(({ ID }) => ID !== undefined)
  return {
    ...plain(
      rows.map(({ ID, Anzahl, Ort, Typ }, at) => ({
        name: Ort ?? Typ ?? '',
        values: [Number(Anzahl)],
        paint: ID === undefined ? { color: 'none' } : paintAt(at),
        opens: [listOfNode(place, ID, 1)],
      })),
    ),
    most: Math.max(...named.map(({ Anzahl }) => Number(Anzahl))),
  }
}
export const typedPaint = edged('#cccccc')
