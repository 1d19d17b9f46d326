import type { CreateOffer } from '../create/createOffers.ts'
import type { MoreItem } from '../MoreMenu.vue'
import type { FilterField, Texts } from './filterFields.ts'
import type { ListFilters } from './filters.ts'

/** What a list shows now, for the actions of its menu. */
export interface ShownList extends Pick<ListFilters, 'texts' | 'set'> {
  /** What was sent for it. */
  query(): object
  /** The sections that are folded away. */
  hidden: Set<string>
}

/** An action on several items. It is over when its promise is; a failure is told. After `false` they stay ticked. */
export interface SeveralAction<Item> {
  text: string
  icon: string
  run: (items: Item[]) => Promise<unknown>
}

/**
 * A list. To add a screen of one, write a function that gives this description and a component for a row, and hand both to
 * ListScreen in the screen that the route names:
 *
 *   <list-screen :list="newsList()">
 *     <template #row="{ item }"><news-row :news="item" /></template>
 *   </list-screen>
 *
 * The function is called while the screen is drawn, so that its texts and choices follow the language and the directory.
 * A page that shows the list among other things hands the same function to useList, and draws what that gives.
 * Filters are declared with the functions of filterFields.ts, or as a FilterField of one's own with any input that forms
 * have. All texts are translated already.
 */
export interface ListDescription<Item> {
  title: string
  /** The server path, and the field of its answer that holds the items. */
  url: string
  items: string
  /** What tells items apart. */
  key: (item: Item) => string
  /**
   * A word of the entries' type, where all are of one. With it the list follows what happens to them, and links that name
   * an entry in its list open it.
   */
  type?: string
  /** In the order of the sheet. What the first of them says about the list also stands below the title. */
  filters: FilterField[]
  /** Under which key a person's filter sets are kept. */
  module?: string
  /** With it the list can be searched by words: what goes along with them, besides the number of its type. */
  search?: object
  /** These entries aren't in the app's own search: the list itself looks for the words. */
  searchesItself?: true
  /** What of the loaded items stands in the list, where some of them are shown elsewhere. */
  shown?: (items: Item[]) => Item[]
  /** The section under whose heading an item stands; '' for none. */
  section?: (item: Item, texts: Texts) => string
  /**
   * What the heading of a section says, where that isn't its name, and whether the section is urgent. Those of one
   * `foldName` fold away together.
   */
  heading?: (section: string) => { text: string; isLate?: boolean; foldName?: string }
  /** What to do next when there is nothing. */
  empty: string
  /** Offers to go on beyond the end of the period, in these words. */
  later?: string
  /** What the person may add to it. */
  create?: CreateOffer[]
  /** Begins a new one where no page has a form for it. */
  begin?: () => unknown
  /** What can be done with the whole list, behind three dots. */
  menu?: (shown: ShownList) => MoreItem[]
  /** What can be done with several items at once, and by what name each is ticked. */
  several?: (texts: Texts) => { name: (item: Item) => string; actions: SeveralAction<Item>[] }
  /** It was reached from another screen, and leads back there. */
  hasBack?: boolean
  /** The usual height of a row. */
  rowHeight?: number
}
