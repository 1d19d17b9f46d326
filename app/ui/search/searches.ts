import { quorls } from '@/core/org/quorls.ts'
import { freeTag, type SelectedEntry, type TagInputItem } from '@/core/people/recipients.ts'
import type { SelectedNode, CategoryTree } from '@/core/org/trees.ts'
import { membership } from '@/core/people/membership.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import { otherSpellings } from '@api/texts/words.ts'
import { toValue, type MaybeRefOrGetter } from 'vue'
import { searchApi, type SearchApi } from './searchApi.ts'
import { searchIndex, type EntryGenerator, type SearchEntry } from './searchIndex.ts'
import { foldText } from './words.ts'

type Named = { ID: Id; name: string; color?: string }

/** The item is found by its title, and by the words in `more`. */
const searchEntry = (item: TagInputItem, title: string, more = ''): SearchEntry => ({
  item,
  title: foldText(title),
  more: foldText([more, ...otherSpellings(`${more} ${title}`)].join(' ')),
})

/**
 * Converts a node of a tree to an item that a picker can select. The parameter is the path to the node, from the root
 * of its hotel.
 */
export function nodeItem([root, ...path]: CategoryTreeNode[]): SelectedNode {
  const { ID, name } = path.at(-1)!
  return {
    type: 'category',
    ID,
    name: path.map(node => node.name).join(' > '),
    shortName: name,
    quorlID: root!.quorlID,
  }
}

/** Yields all nodes below the root, each before its children. They are also found by the words in `more`. */
function* nodesOf(path: CategoryTreeNode[], more: string): Generator<SearchEntry> {
  for (const child of path.at(-1)!.children ?? []) {
    yield searchEntry(nodeItem([...path, child]), child.name, more)
    yield* nodesOf([...path, child], `${more} ${child.name}`)
  }
}

/** Creates a search index for trees. All nodes are also found by the words for their root. */
const treeIndex = (wordsFor: (root: CategoryTreeNode) => string) =>
  searchIndex(function* (root: CategoryTreeNode): EntryGenerator {
    const entries: SearchEntry[] = []
    for (const entry of nodesOf([root], wordsFor(root))) {
      entries.push(entry)
      yield
    }
    return entries
  })
const indexForOneQuorl = treeIndex(() => '')
/** Search index for several hotels: a room is found by its own name or by the hotel's. */
const indexForSeveralQuorls = treeIndex(({ quorlID = '' }) => quorls.getName(quorlID))

/**
 * Searches trees of categories, types or locations. A node is found by its own name and those of the nodes above it.
 */
export const treeSearch = {
  get(tree: CategoryTree, quorlID?: Id | null, createButton?: SearchApi['createButton']): SearchApi {
    const hasSeveralQuorls = !quorlID && quorls.size() > 1
    function roots(): CategoryTreeNode[] | undefined {
      if (!tree.isKnown()) return undefined
      if (quorlID) return [tree.get(quorlID) ?? []].flat()
      // List the current hotel first, since most users look for something there.
      const quorlIDs = membership.getSortedQuorls().map(({ ID }) => String(ID))
      const rankOf = (root: CategoryTreeNode) => quorlIDs.indexOf(String(root.quorlID))
      return tree.getAll().sort((a, b) => rankOf(a) - rankOf(b))
    }
    function readEntries(): SearchEntry[] | undefined {
      const indexOf = hasSeveralQuorls ? indexForSeveralQuorls : indexForOneQuorl
      const entriesOfTrees = roots()?.map(indexOf)
      // Undefined until all indexes are ready.
      return entriesOfTrees?.every(entries => entries !== undefined) ? entriesOfTrees.flat() : undefined
    }
    const defaultTitle = () => lang.t('Select category', 'mobileApp')
    return searchApi(readEntries, tree.title ?? defaultTitle, {
      roots,
      hasFailed: tree.hasFailed,
      retry: tree.ready,
      within: hasSeveralQuorls ? ID => treeSearch.get(tree, ID) : undefined,
      createButton,
    })
  },
}

/** A search in a list of items of this type. */
const listSearch = (type: SelectedEntry['type'], headline: () => string) => ({
  get(list: MaybeRefOrGetter<Named[]>): SearchApi {
    const readEntries = () => toValue(list).map(({ ID, name, color }) => searchEntry({ type, ID, name, color }, name))
    return searchApi(readEntries, headline)
  },
})

export const quorlSearch = listSearch('quorl', () => lang.t('Select quorl', 'mobileApp'))
export const labelSearch = listSearch('label', () => lang.t('Select label', 'mobileApp'))

export const tagSearch = {
  get: (tags: MaybeRefOrGetter<string[] | undefined>) =>
    searchApi(
      () => toValue(tags)?.map(tag => searchEntry(freeTag(tag), tag)),
      () => lang.t('Select tags', 'mobileApp'),
      { isFreeText: true },
    ),
}
