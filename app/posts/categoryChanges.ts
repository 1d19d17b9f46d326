import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { IdeaCategory, SaveIdeaCategoriesRequest } from '@api/posts/ideas.ts'

/** A category for ideas while it is edited. New categories have no ID yet. */
export interface CategoryRow {
  ID?: Id
  name: string
}

const namesOf = (rows: CategoryRow[]) => rows.map(({ name }) => name.trim()).filter(Boolean)

/** Whether two categories have the same name. This is an error, since ideas refer to their category by name. */
export function hasDuplicates(rows: CategoryRow[]): boolean {
  const names = namesOf(rows)
  return new Set(names).size < names.length
}

/** Returns the request that saves the edited categories of a hotel. Categories with an empty name are deleted. */
export function categoryChanges(quorlID: Id, stored: IdeaCategory[], rows: CategoryRow[]): SaveIdeaCategoriesRequest {
  const editedCategories: SaveIdeaCategoriesRequest['editedCategories'] = []
  const deletedCategories: SaveIdeaCategoriesRequest['deletedCategories'] = []
  for (const { ID, name } of stored) {
    const newName = rows.find(row => sameId(row.ID, ID))?.name.trim()
    if (!newName) deletedCategories.push({ ID, name })
    else if (newName !== name) editedCategories.push({ ID, newName })
  }
  const newRows = rows.filter(({ ID }) => ID === undefined)
  const newCategories = namesOf(newRows).map(name => ({ quorlID, name }))
  return { editedCategories, deletedCategories, newCategories }
}
