import { recipientItems } from '@/core/people/recipients.ts'
import { roomLocations, createTree, type CategoryTree } from '@/core/org/trees.ts'
import type { Names } from './formRequest.ts'

interface EntryNames {
  catName?: string
  locName?: string
}

const noTree = createTree(() => undefined)

/**
 * Returns the names for an entry. Those in the entry itself are used if a tree isn't loaded, or not accessible to the
 * user.
 */
export const namesFor = (tree: CategoryTree = noTree, { catName, locName }: EntryNames): Names => ({
  people: recipientItems,
  category: id => tree.getFormItem(id, catName),
  location: id => roomLocations.getFormItem(id, locName),
})
