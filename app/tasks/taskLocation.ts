import { roomLocations, type CategoryTree } from '@/core/org/trees.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent, TaskListRequest } from '@api/tasks/tasks.ts'
import { kindOf } from './taskKinds.ts'

type LocatedEntry = Pick<TaskEvent, 'categoryID' | 'catName' | 'catExtra' | 'locationID' | 'locName' | 'locExtra'>

/**
 * Returns the whole path of a location or category if its tree is loaded, otherwise the last name, which the entry
 * contains.
 */
const nameOf = (tree: CategoryTree | undefined, id?: Id, name?: string) => (id && tree?.getPathText(id)) || name

const joined = (parts: (string | undefined)[], between: string) => parts.filter(Boolean).join(between)

/**
 * Returns location and category, such as "Room 214 · Sanitary". Uses only names in the entry, so that lists don't wait
 * for trees.
 */
export const placeText = ({ locName, locExtra, catName, catExtra }: LocatedEntry) =>
  joined([joined([locName, locExtra], ' '), joined([catName, catExtra], ' ')], ' · ')

export const locationText = ({ locationID, locName, locExtra }: LocatedEntry) =>
  joined([nameOf(roomLocations, locationID, locName), locExtra], ' ')

export const categoryText = (entry: LocatedEntry & Pick<TaskEvent, 'type' | 'quorlID'>) =>
  joined([nameOf(kindOf(entry.type, entry.quorlID).tree, entry.categoryID, entry.catName), entry.catExtra], ' ')

/** Returns the request for the open entries at a location, the latest first, so that nothing is reported twice. */
export const openEntriesAt = (locationID: Id): TaskListRequest => ({
  filter: 'all',
  locationID,
  showDone: '0',
  sort: 'createTimeDesc',
  // All occurrences of a daily repair would leave no space for the others.
  currentOnly: '1',
})
