import type { Mark } from '@/ui/marks.ts'

/** What one cell says of an entry: some words, or marks in their colours. */
export interface Cell<Item> {
  /** In the dialog where one chooses what shows. */
  label: () => string
  text?: (item: Item) => string | undefined
  marks?: (item: Item) => (Mark | undefined)[]
}
