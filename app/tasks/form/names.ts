import { recipientItems } from '@/core/people/recipients.ts'
import { roomLocations, createTree, type CategoryTree } from '@/core/org/trees.ts'
import type { Names } from './formRequest.ts'

interface EntryNames {
  catName?: string
  locName?: string
}

const noTree = createTree(() => undefined)

/**
 * Returns functions that look up the names of recipients, categories and locations for the form. If a tree isn't
 * loaded, or not accessible to the user, they use the names that the entry contains.
 */
export const namesFor = (tree: CategoryTree = noTree, { catName, locName }: EntryNames): Names => ({
  people: recipientItems,
  category: id => tree.getFormItem(id, catName),
  location: id => roomLocations.getFormItem(id, locName),
})
