import { cachedResource } from '../requests/cachedResource.ts'
import { createLoadedTree, type CategoryTree } from './trees.ts'
import type { TypeTrees } from '@api/org/trees.ts'

const trees = new Map<string, ReturnType<typeof createLoadedTree>>()

function treeOf(key: string) {
  let tree = trees.get(key)
  if (!tree) {
    const path = `tmToolTypes/get?key=${encodeURIComponent(key)}`
    tree = createLoadedTree(cachedResource(path, `tmToolType_${key}`, (response: TypeTrees) => response.types))
    trees.set(key, tree)
  }
  return tree
}

/** The category trees of custom tools, by the key of the tree. Each is loaded on first use. */
export const tmToolType = {
  getSpecialApiForKey: (key: string): CategoryTree => treeOf(key),
}
