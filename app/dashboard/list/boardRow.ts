import type { Badge } from '@/ui/badges.ts'
import type { Id } from '@api/common.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import type { Cell, Cells, Count, Readers } from './cell.ts'

/** The content of a row in a dashboard list, whatever the type of the entry. */
export interface BoardRow {
  key: string
  item: ItemRef
  title: string
  facts: string
  counts: Count[]
  readers?: Readers
  marks: Badge[]
  kind?: string
  person?: Id
}

/** Returns the texts of the cells, long ones last. The author and the recipients are joined: "Maya → Kitchen". */
function textsOfCells<Item>(item: Item, cells: [name: string, Cell<Item>][]): string[] {
  const texts: string[] = []
  let previousCell = ''
  const inOrder = cells.toSorted(([, a], [, b]) => Number(a.isLong ?? false) - Number(b.isLong ?? false))
  for (const [name, { text }] of inOrder) {
    const cellText = text?.(item)
    if (!cellText) continue
    if (previousCell === 'user' && name === 'recipients') texts.push(`${texts.pop()} → ${cellText}`)
    else texts.push(cellText)
    previousCell = name
  }
  return texts
}

interface RowOptions<Item> {
  cells: Cells<Item>
  /** Names of the selected cells. Unknown ones are ignored. */
  chosen: string[]
  key: string
  /** The title if no cell has a text. */
  name: string
}

export function boardRow<Item extends ItemRef>(item: Item, { cells, chosen, key, name }: RowOptions<Item>): BoardRow {
  const selectedCells = [...new Set(chosen)].flatMap((one): [string, Cell<Item>][] =>
    Object.hasOwn(cells, one) ? [[one, cells[one]!]] : [],
  )
  const availableCells = selectedCells.map(([, cell]) => cell)
  const [title = name, ...facts] = textsOfCells(item, selectedCells)
  const marks = availableCells.flatMap(({ marks }) => marks?.(item) ?? []).flatMap(mark => mark ?? [])
  return {
    key,
    item,
    title,
    facts: facts.join(' · '),
    counts: availableCells.flatMap(({ count }) => count?.(item) ?? []),
    readers: availableCells.flatMap(({ readers }) => readers?.(item) ?? [])[0],
    // Two cells may have the same badge, such as how long something has been done. Show it once.
    marks: [...new Map(marks.map(mark => [mark.text, mark])).values()],
    kind: availableCells.flatMap(({ kind }) => kind?.(item) ?? [])[0],
    person: availableCells.flatMap(({ person }) => person?.(item) ?? [])[0],
  }
}
