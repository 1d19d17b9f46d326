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
export const hasDuplicates = (rows: CategoryRow[]) => new Set(namesOf(rows)).size < namesOf(rows).length

/** Returns the request that saves the edited categories of a hotel. Categories with an empty name are deleted. */
export function categoryChanges(quorlID: Id, stored: IdeaCategory[], rows: CategoryRow[]): SaveIdeaCategoriesRequest {
  const existing = stored.map(({ ID, name }) => ({
    ID,
    name,
    newName: rows.find(row => sameId(row.ID, ID))?.name.trim() ?? '',
  }))
  return {
    editedCategories: existing.flatMap(({ ID, name, newName }) => (newName && newName !== name ? { ID, newName } : [])),
    deletedCategories: existing.flatMap(({ ID, name, newName }) => (newName ? [] : { ID, name })),
    newCategories: namesOf(rows.filter(({ ID }) => ID === undefined)).map(name => ({ quorlID, name })),
  }
}
