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

const entry = (item: TagInputItem, title: string, more = ''): SearchEntry => ({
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
    yield entry(nodeItem([...path, child]), child.name, more)
    yield* nodesOf([...path, child], `${more} ${child.name}`)
  }
}

const treeIndex = (wordsFor: (root: CategoryTreeNode) => string) =>
  searchIndex(function* (root: CategoryTreeNode): EntryGenerator {
    const entries: SearchEntry[] = []
    for (const one of nodesOf([root], wordsFor(root))) {
      entries.push(one)
      yield
    }
    return entries
  })
const indexOfOne = treeIndex(() => '')
/** Search index for several hotels: a room is found by its own name or by the hotel's. */
const indexOfSeveral = treeIndex(({ quorlID = '' }) => quorls.getName(quorlID))

/**
 * Searches trees of categories, types or locations. A node is found by its own name and those of the nodes above it.
 */
export const treeSearch = {
  get(tree: CategoryTree, quorlID?: Id | null, createButton?: SearchApi['createButton']): SearchApi {
    const isSeveral = !quorlID && quorls.size() > 1
    function roots(): CategoryTreeNode[] | undefined {
      if (!tree.isKnown()) return undefined
      if (quorlID) return [tree.get(quorlID) ?? []].flat()
      // List the current hotel first, since most users look for something there.
      const order = membership.getSortedQuorls().map(({ ID }) => String(ID))
      const placeOf = (root: CategoryTreeNode) => order.indexOf(String(root.quorlID))
      return tree.getAll().sort((a, b) => placeOf(a) - placeOf(b))
    }
    function read() {
      const found = roots()?.map(isSeveral ? indexOfSeveral : indexOfOne)
      return found?.every(entries => entries !== undefined) ? found.flat() : undefined
    }
    return searchApi(read, tree.title ?? (() => lang.t('Select category', 'mobileApp')), {
      roots,
      hasFailed: tree.hasFailed,
      retry: tree.ready,
      within: isSeveral ? id => treeSearch.get(tree, id) : undefined,
      createButton,
    })
  },
}

const listSearch = (type: SelectedEntry['type'], headline: () => string) => ({
  get: (list: MaybeRefOrGetter<Named[]>) =>
    searchApi(() => toValue(list).map(({ ID, name, color }) => entry({ type, ID, name, color }, name)), headline),
})

export const quorlSearch = listSearch('quorl', () => lang.t('Select quorl', 'mobileApp'))
export const workUnitSearch = listSearch('room', () => lang.t('Select room', 'mobileApp'))
export const labelSearch = listSearch('label', () => lang.t('Select label', 'mobileApp'))

export const tagSearch = {
  get: (tags: MaybeRefOrGetter<string[] | undefined>) =>
    searchApi(
      () => toValue(tags)?.map(tag => entry(freeTag(tag), tag)),
      () => lang.t('Select tags', 'mobileApp'),
      { isFreeText: true },
    ),
}
