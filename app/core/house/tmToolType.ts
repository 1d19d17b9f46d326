import { cachedResource } from '../requests/cachedResource.ts'
import { loadedTree, type TreeQuestions } from './trees.ts'
import type { TypeTrees } from '@api/house/trees.ts'

const trees = new Map<string, ReturnType<typeof loadedTree>>()

function treeOf(key: string) {
  let tree = trees.get(key)
  if (!tree) {
    const path = `tmToolTypes/get?key=${encodeURIComponent(key)}`
    tree = loadedTree(cachedResource(path, `tmToolType_${key}`, (answer: TypeTrees) => answer.types))
    trees.set(key, tree)
  }
  return tree
}

/** The trees by which a quorl's own tools file their entries, by the key of the tree. Each is read at first use. */
export const tmToolType = {
  getSpecialApiForKey: (key: string): TreeQuestions => treeOf(key),
}
