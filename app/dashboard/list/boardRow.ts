import type { Mark } from '@/ui/marks.ts'
import type { Id } from '@api/common.ts'
import type { ItemRef } from '@api/entries/notifications.ts'
import type { Cell, Cells, Count, Readers } from './cell.ts'

/** All that a row says of an entry, whatever its type. */
export interface BoardRow {
  key: string
  item: ItemRef
  title: string
  facts: string
  counts: Count[]
  readers?: Readers
  marks: Mark[]
  kind?: string
  person?: Id
}

/** What the cells say in words, each by itself, but for who wrote to whom. */
function wordsOf<Item>(item: Item, cells: [name: string, Cell<Item>][]): string[] {
  const said: string[] = []
  let before = ''
  const inOrder = cells.toSorted(([, a], [, b]) => Number(a.isLong ?? false) - Number(b.isLong ?? false))
  for (const [name, { text }] of inOrder) {
    const words = text?.(item)
    if (!words) continue
    if (before === 'user' && name === 'recipients') said.push(`${said.pop()} → ${words}`)
    else said.push(words)
    before = name
  }
  return said
}

interface Chosen<Item> {
  cells: Cells<Item>
  /** Their names. What isn't known says nothing. */
  chosen: string[]
  key: string
  /** Leads where no cell has any words. */
  name: string
}

export function boardRow<Item extends ItemRef>(item: Item, { cells, chosen, key, name }: Chosen<Item>): BoardRow {
  const named = [...new Set(chosen)].flatMap((one): [string, Cell<Item>][] =>
    Object.hasOwn(cells, one) ? [[one, cells[one]!]] : [],
  )
  const known = named.map(([, cell]) => cell)
  const [title = name, ...facts] = wordsOf(item, named)
  const marks = known.flatMap(({ marks }) => marks?.(item) ?? []).flatMap(mark => mark ?? [])
  return {
    key,
    item,
    title,
    facts: facts.join(' · '),
    counts: known.flatMap(({ count }) => count?.(item) ?? []),
    readers: known.flatMap(({ readers }) => readers?.(item) ?? [])[0],
    // Two cells may say the same, such as how long something has been done.
    marks: [...new Map(marks.map(mark => [mark.text, mark])).values()],
    kind: known.flatMap(({ kind }) => kind?.(item) ?? [])[0],
    person: known.flatMap(({ person }) => person?.(item) ?? [])[0],
  }
}
