import { itemsOfPeople } from '@/core/people/recipients.ts'
import { roomLocations, treeQuestions, type TreeQuestions } from '@/core/house/trees.ts'
import type { Names } from './formRequest.ts'

interface EntryNames {
  catName?: string
  locName?: string
}

const noTree = treeQuestions(() => undefined)

/**
 * Returns the names for an entry. Those in the entry itself are used if a tree isn't loaded, or not accessible to the
 * user.
 */
export const namesFor = (tree: TreeQuestions = noTree, { catName, locName }: EntryNames): Names => ({
  people: itemsOfPeople,
  category: id => tree.getKept(id, catName),
  location: id => roomLocations.getKept(id, locName),
})
