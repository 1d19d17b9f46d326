import type { TagInputItem } from '@/core/people/recipients.ts'
import type { Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/house/trees.ts'
import { computed } from 'vue'
import type { SearchEntry } from './searchIndex.ts'
import { findWords } from './words.ts'

/** What a picker asks for its hits. It never asks the server. */
export interface SearchApi {
  /** The best first; for an empty text everything, in its own order. Whoever asks while drawing follows the data. */
  search(text: string): TagInputItem[]
  /** Whether there is something to search in yet. */
  readonly isReady: boolean
  /** The title of the list of all. */
  headline: () => string
  /** It could not be loaded; `retry` asks for it once more. */
  hasFailed?: () => boolean
  retry?: () => Promise<unknown>
  /** Trees to browse while nothing is typed, one for each quorl; nothing before they are there. */
  roots?: () => CategoryTreeNode[] | undefined
  /** People and groups can be looked at apart. */
  hasGroups?: boolean
  /** The same search in one of its quorls, for those that look into several. */
  within?: (quorlID: Id) => SearchApi
  /** Where whoever finds nothing makes what is missing. */
  arrange?: () => { text: string; run: () => unknown } | undefined
  /** Words that are made up while typing: the typed one stands first. */
  takesWords?: boolean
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
