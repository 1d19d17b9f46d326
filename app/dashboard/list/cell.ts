import type { Mark } from '@/ui/marks.ts'
import type { Id } from '@api/common.ts'

/** A number beside its picture. */
export interface Count {
  icon: string
  text: string | number
  label: string
}

/** How many of those whom it concerns have read something. */
export interface Readers {
  read: number
  all: number
}

/** What one cell says of an entry, in the pieces that the rows of the lists themselves have. */
export interface Cell<Item> {
  /** In the dialog where one chooses what shows. */
  label: () => string
  /** The first words lead the row, those of the other cells follow in a quiet line. */
  text?: (item: Item) => string | undefined
  /** They may go on for long, and so come after all others. */
  isLong?: true
  marks?: (item: Item) => (Mark | undefined)[]
  count?: (item: Item) => Count | undefined
  readers?: (item: Item) => Readers | undefined
  /** What stands before the words: the picture of a kind of entries, or that of a person. */
  kind?: (item: Item) => string | undefined
  person?: (item: Item) => Id | undefined
}

export type Cells<Item> = Record<string, Cell<Item>>
