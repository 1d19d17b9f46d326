import type { CreateOffer } from '../create/createOffers.ts'
import type { MoreItem } from '../MoreMenu.vue'
import type { FilterField, FilterParams } from './filterFields.ts'
import type { ListFilters } from './filters.ts'

/** The filters, query and sections that a list currently shows, for the actions in its menu. */
export interface ShownList extends Pick<ListFilters, 'texts' | 'set'> {
  /** Returns the query that was sent to the server. */
  query(): object
  /** The collapsed sections. */
  hidden: Set<string>
}

/**
 * An action on several selected items. Errors of its promise are shown. If it resolves with `false`, the items stay
 * selected.
 */
export interface SelectionAction<Item> {
  text: string
  icon: string
  run: (items: Item[]) => Promise<unknown>
}

/**
 * Describes a list. To add a page with a list, write a function that returns this description and a component for a
 * row, and pass both to ListScreen in the component of the route:
 *
 *   <list-screen :list="newsList()">
 *     <template #row="{ item }"><news-row :news="item" /></template>
 *   </list-screen>
 *
 * The function is called during rendering, so that its texts and options follow the language and the directory.
 * A page that shows the list among other things passes the same function to useList, and renders the result.
 * Filters are declared with the functions of filterFields.ts, or as a custom FilterField with any input that forms
 * have. All texts are already translated.
 */
export interface ListDescription<Item> {
  title: string
  /** Path on the server, and the field of its response that contains the items. */
  url: string
  items: string
  /** Returns a unique key. */
  key: (item: Item) => string
  /**
   * Type of the entries, if all have the same one. Then the list updates itself when an entry changes, and links that
   * refer to an entry through its list open that entry.
   */
  type?: string
  /**
   * The filters of the list, in the order in which the sheet shows them. The selection in the first one is also the
   * subtitle of the page.
   */
  filters: FilterField[]
  /** Key under which the user's filter sets are saved. */
  module?: string
  /**
   * Additional parameters of search requests, besides the number of the type. The list can't be searched if this is
   * missing.
   */
  search?: object
  /** Whether the list's own path is used for searching, since the app's search doesn't include these entries. */
  searchesItself?: true
  /** Returns the items that the list shows, if the page shows the other loaded items elsewhere. */
  shown?: (items: Item[]) => Item[]
  /** Returns the section that an item belongs to, or '' for none. */
  section?: (item: Item, texts: FilterParams) => string
  /**
   * Returns the text for the heading of a section, if it isn't just its name, and whether the section is urgent.
   * Sections with the same `collapseKey` are collapsed together.
   */
  heading?: (section: string) => { text: string; isLate?: boolean; collapseKey?: string }
  /** Explains what to do if the list is empty. */
  empty: string
  /** Text for a list that is empty with these filters. Default: "Nothing found". */
  emptyWithFilters?: string
  /** Label of a button that loads the entries after the end of the period. */
  later?: string
  /** Kinds of entries that the user can create here. */
  create?: CreateOffer[]
  /** Creates a new entry, if there is no page with a form for it. */
  begin?: () => unknown
  /** Actions for the whole list, in the menu with three dots. */
  menu?: (shown: ShownList) => MoreItem[]
  /** Actions for several selected items, and the label of an item's checkbox. */
  several?: (texts: FilterParams) => { name: (item: Item) => string; actions: SelectionAction<Item>[] }
  /** Whether the page was opened from another one, and has a button that leads back. */
  hasBack?: boolean
  /** Default height of a row, in pixels. */
  rowHeight?: number
}
