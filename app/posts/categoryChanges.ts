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

/**
 * Returns the request that saves the edited categories of a hotel. Categories with an empty name are deleted. If a
 * colleague has deleted a category that the user has renamed (`isGone`), it is created again with the new name.
 */
export function categoryChanges(
  quorlID: Id,
  stored: IdeaCategory[],
  rows: CategoryRow[],
  isGone: (category: IdeaCategory) => boolean,
): SaveIdeaCategoriesRequest {
  const editedCategories: SaveIdeaCategoriesRequest['editedCategories'] = []
  const deletedCategories: SaveIdeaCategoriesRequest['deletedCategories'] = []
  const addedNames = namesOf(rows.filter(({ ID }) => ID === undefined))
  for (const category of stored) {
    const { ID, name } = category
    const newName = rows.find(row => sameId(row.ID, ID))?.name.trim()
    const isRenamed = newName && newName !== name
    if (isRenamed && isGone(category)) addedNames.push(newName)
    else if (isRenamed) editedCategories.push({ ID, newName })
    else if (!newName && !isGone(category)) deletedCategories.push({ ID, name })
  }
  const newCategories = addedNames.map(name => ({ quorlID, name }))
  return { editedCategories, deletedCategories, newCategories }
}
