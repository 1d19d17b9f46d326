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
  let previousName = ''
  const cellsInOrder = [...cells.filter(([, cell]) => !cell.isLong), ...cells.filter(([, cell]) => cell.isLong)]
  for (const [name, cell] of cellsInOrder) {
    const text = cell.text?.(item)
    if (!text) continue
    if (previousName === 'user' && name === 'recipients') {
      const author = texts.pop()
      texts.push(`${author} → ${text}`)
    } else {
      texts.push(text)
    }
    previousName = name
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

const isKnown = <Value>(value: Value | null | undefined): value is Value => value !== null && value !== undefined

/** Converts an entry to a row with the selected cells. */
export function boardRow<Item extends ItemRef>(item: Item, { cells, chosen, key, name }: RowOptions<Item>): BoardRow {
  const cellNames = [...new Set(chosen)].filter(cellName => Object.hasOwn(cells, cellName))
  const namedCells = cellNames.map((cellName): [string, Cell<Item>] => [cellName, cells[cellName]!])
  const selectedCells = namedCells.map(([, cell]) => cell)

  const [title = name, ...facts] = textsOfCells(item, namedCells)
  const marks = selectedCells.flatMap(cell => cell.marks?.(item) ?? []).filter(isKnown)
  return {
    key,
    item,
    title,
    facts: facts.join(' · '),
    counts: selectedCells.map(cell => cell.count?.(item)).filter(isKnown),
    readers: selectedCells.map(cell => cell.readers?.(item)).find(isKnown),
    // Two cells may have the same badge, such as how long something has been done. Show it once.
    marks: [...new Map(marks.map(mark => [mark.text, mark])).values()],
    kind: selectedCells.map(cell => cell.kind?.(item)).find(isKnown),
    person: selectedCells.map(cell => cell.person?.(item)).find(isKnown),
  }
}
