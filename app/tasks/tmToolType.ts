import { cachedResource } from '@/core/cachedResource.ts'
import { treeQuestions, type TreeQuestions } from '@/core/trees.ts'
import type { TypeTrees } from '@api/trees.ts'

const trees = new Map<string, TreeQuestions>()

/** The trees by which a quorl's own tools file their entries, by the key of the tree. Each is read at first use. */
export const tmToolType = {
  getSpecialApiForKey(key: string): TreeQuestions {
    let tree = trees.get(key)
    if (!tree) {
      const path = `tmToolTypes/get?key=${encodeURIComponent(key)}`
      const resource = cachedResource(path, `tmToolType_${key}`, (answer: TypeTrees) => answer.types)
      tree = treeQuestions(() => resource.value)
      trees.set(key, tree)
    }
    return tree
  },
}
