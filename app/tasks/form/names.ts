import { itemsOfPeople } from '@/core/people/recipients.ts'
import { roomLocations, treeQuestions, type TreeQuestions } from '@/core/house/trees.ts'
import type { Names } from './formRequest.ts'

interface Known {
  catName?: string
  locName?: string
}

const noTree = treeQuestions(() => undefined)

/** For an entry whose own names stand in where a tree isn't there, or not for this reader. */
export const namesFor = (tree: TreeQuestions = noTree, { catName, locName }: Known): Names => ({
  people: itemsOfPeople,
  category: id => tree.getKept(id, catName),
  location: id => roomLocations.getKept(id, locName),
})
