import type { Badge } from '@/ui/badges.ts'
import type { Id } from '@api/common.ts'

/** A number with an icon. */
export interface Count {
  icon: string
  text: string | number
  label: string
}

/** How many of the recipients have read an entry. */
export interface Readers {
  read: number
  all: number
}

/** A detail that a row can show, in one or more of the forms that other lists use, too. */
export interface Cell<Item> {
  /** Its name in the options of the module. */
  label: () => string
  /** The first text is the title of the row. Those of other cells follow in a second line. */
  text?: (item: Item) => string | undefined
  /** Long texts come after all others. */
  isLong?: true
  marks?: (item: Item) => (Badge | undefined)[]
  count?: (item: Item) => Count | undefined
  readers?: (item: Item) => Readers | undefined
  /** The icon of the entry type or the picture of a user, before the text. */
  kind?: (item: Item) => string | undefined
  person?: (item: Item) => Id | undefined
}

export type Cells<Item> = Record<string, Cell<Item>>
