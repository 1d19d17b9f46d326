import type { TagInputItem } from '@/core/people/recipients.ts'
import type { Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { computed } from 'vue'
import type { SearchEntry } from './searchIndex.ts'
import { findWords } from './words.ts'

/** The search of a picker. It runs on the device, without any requests. */
export interface SearchApi {
  /** Returns the best results first. For an empty text, returns all items in their default order. Reactive. */
  search(text: string): TagInputItem[]
  /** Whether there is any data to search yet. */
  readonly isReady: boolean
  /** Title of the list of all options. */
  headline: () => string
  /** Whether the data couldn't be loaded. `retry` loads it again. */
  hasFailed?: () => boolean
  retry?: () => Promise<unknown>
  /** Trees to browse while nothing is typed, one for each hotel. Undefined until they are loaded. */
  roots?: () => CategoryTreeNode[] | undefined
  /** Whether users and groups can be listed separately. */
  hasGroups?: boolean
  /** Returns the same search for a single hotel. Only set if the search covers several hotels. */
  within?: (quorlID: Id) => SearchApi
  /** A button for users who find nothing, which leads to where they can create the missing item. */
  createButton?: () => { text: string; run: () => unknown } | undefined
  /** Whether the items are free text. The text that is being typed is always the first result then. */
  isFreeText?: boolean
}

export function searchApi(
  read: () => SearchEntry[] | undefined,
  headline: () => string,
  more: Partial<SearchApi> = {},
): SearchApi {
  const entries = computed(read)
  return {
    search: text => findWords(entries.value ?? [], text).map(({ item }) => item),
    get isReady() {
      return entries.value !== undefined
    },
    headline,
    ...more,
  }
}
