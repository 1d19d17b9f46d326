import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { IdeaCategory, SaveIdeaCategoriesRequest } from '@api/posts/ideas.ts'

/** A category as somebody edits it; a new one has no number yet. */
export interface CategoryRow {
  ID?: Id
  name: string
}

const namesOf = (rows: CategoryRow[]) => rows.map(({ name }) => name.trim()).filter(Boolean)

/** Ideas name their category by its name. */
export const hasTwins = (rows: CategoryRow[]) => new Set(namesOf(rows)).size < namesOf(rows).length

/** What became of the categories of a quorl. Whoever empties a name takes the category away. */
export function categoryChanges(quorlID: Id, stored: IdeaCategory[], rows: CategoryRow[]): SaveIdeaCategoriesRequest {
  const kept = stored.map(({ ID, name }) => ({
    ID,
    name,
    newName: rows.find(row => sameId(row.ID, ID))?.name.trim() ?? '',
  }))
  return {
    editedCategories: kept.flatMap(({ ID, name, newName }) => (newName && newName !== name ? { ID, newName } : [])),
    deletedCategories: kept.flatMap(({ ID, name, newName }) => (newName ? [] : { ID, name })),
    newCategories: namesOf(rows.filter(({ ID }) => ID === undefined)).map(name => ({ quorlID, name })),
  }
}
