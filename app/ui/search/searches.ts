import { freeTag, type ChosenEntry, type TagInputItem } from '@/core/recipients.ts'
import type { TreeQuestions } from '@/core/trees.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { CategoryTreeNode } from '@api/trees.ts'
import { otherSpellings } from '@api/words.ts'
import { toValue, type MaybeRefOrGetter } from 'vue'
import { searchApi, type SearchApi } from './searchApi.ts'
import { searchIndex, type Maker, type SearchEntry } from './searchIndex.ts'
import { foldText } from './words.ts'

type Named = { ID: Id; name: string; color?: string }

const entry = (item: TagInputItem, title: string, more = ''): SearchEntry => ({
  item,
  title: foldText(title),
  more: foldText([more, ...otherSpellings(title)].join(' ')),
})

/** Every node but the quorl's root, each before its children. */
function* nodesOf(node: CategoryTreeNode, names: string[]): Generator<SearchEntry> {
  for (const child of node.children ?? []) {
    const path = [...names, child.name]
    const item: TagInputItem = { type: 'category', ID: child.ID, name: path.join(' > '), shortName: child.name }
    yield entry(item, child.name, names.join(' '))
    yield* nodesOf(child, path)
  }
}

const treeIndex = searchIndex(function* (root: CategoryTreeNode): Maker {
  const entries: SearchEntry[] = []
  for (const one of nodesOf(root, [])) {
    entries.push(one)
    yield
  }
  return entries
})

type Forest = Pick<TreeQuestions, 'get' | 'getAll'>

/** Finds categories, types and locations by their names and by those on their way. */
export const treeSearch = {
  get(tree: Forest, quorlID?: Id | null): SearchApi {
    const roots = () => (quorlID ? [tree.get(quorlID) ?? []].flat() : tree.getAll())
    function read() {
      const found = roots().map(treeIndex)
      return found.every(entries => entries !== undefined) ? found.flat() : undefined
    }
    return searchApi(read, () => lang.t('Select category', 'mobileApp'), {
      roots,
      within: quorlID ? undefined : id => treeSearch.get(tree, id),
    })
  },
}

const listSearch = (type: ChosenEntry['type'], headline: () => string) => ({
  get: (list: MaybeRefOrGetter<Named[]>) =>
    searchApi(() => toValue(list).map(({ ID, name, color }) => entry({ type, ID, name, color }, name)), headline),
})

export const quorlSearch = listSearch('quorl', () => lang.t('Select quorl', 'mobileApp'))
export const workUnitSearch = listSearch('room', () => lang.t('Select room', 'mobileApp'))
export const labelSearch = listSearch('label', () => lang.t('Select label', 'mobileApp'))

export const tagSearch = {
  get: (tags: MaybeRefOrGetter<string[]>) =>
    searchApi(
      () => toValue(tags).map(tag => entry(freeTag(tag), tag)),
      () => lang.t('Select tags', 'mobileApp'),
      { takesWords: true },
    ),
}
