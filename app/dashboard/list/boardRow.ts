import type { Mark } from '@/ui/marks.ts'
import type { Id } from '@api/common.ts'
import type { ItemRef } from '@api/notifications.ts'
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

/** Whoever wrote it, to whom. */
const between = (key: string, before?: string) => (before === 'user' && key === 'recipients' ? ' → ' : ' · ')

/** An entry in the cells that somebody has chosen, in their order. `name` leads where none of them has any words. */
export function boardRow<Item extends ItemRef>(
  item: Item,
  { cells, chosen, key, name }: { cells: Cells<Item>; chosen: string[]; key: string; name: string },
): BoardRow {
  const known = [...new Set(chosen)].flatMap(one => (Object.hasOwn(cells, one) ? [[one, cells[one]!] as const] : []))
  const first = <Value>(ask: (cell: Cell<Item>) => Value | undefined) =>
    known.reduce<Value | undefined>((found, [, cell]) => found ?? ask(cell), undefined)

  const [title, ...facts] = known.flatMap(([one, { text }]) => {
    const words = text?.(item)
    return words ? { one, words } : []
  })
  return {
    key,
    item,
    title: title?.words ?? name,
    facts: facts.reduce(
      (line, { one, words }, at) => (at ? `${line}${between(one, facts[at - 1]!.one)}${words}` : words),
      '',
    ),
    counts: known.flatMap(([, { count }]) => count?.(item) ?? []),
    readers: first(({ readers }) => readers?.(item)),
    marks: known.flatMap(([, { marks }]) => marks?.(item) ?? []).filter(mark => !!mark),
    kind: first(({ kind }) => kind?.(item)),
    person: first(({ person }) => person?.(item)),
  }
}
