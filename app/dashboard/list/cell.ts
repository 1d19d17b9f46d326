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

/** A detail of an entry that the rows of a dashboard list can show, in one or more of the following forms. */
export interface Cell<Item> {
  /** Name of this detail in the options of the dashboard module. */
  label(): string
  /** The first text in a row is its title. The others follow in a second line. */
  text?(item: Item): string | undefined
  /** Whether the text is long, and therefore comes after all others. */
  isLong?: true
  marks?(item: Item): (Badge | undefined)[]
  count?(item: Item): Count | undefined
  readers?(item: Item): Readers | undefined
  /** The icon of the entry type or the picture of a user, before the text. */
  kind?(item: Item): string | undefined
  person?(item: Item): Id | undefined
}

export type Cells<Item> = Record<string, Cell<Item>>
