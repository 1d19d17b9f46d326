import { roomLocations, type TreeQuestions } from '@/core/house/trees.ts'
import type { Id } from '@api/common.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { kindOf } from './taskKinds.ts'

type Placed = Pick<TaskEvent, 'categoryID' | 'catName' | 'catExtra' | 'locationID' | 'locName' | 'locExtra'>

/** Where a tree is known it names the whole way, otherwise the entry brings the last name with it. */
const nameOf = (tree: TreeQuestions | undefined, id?: Id, name?: string) => (id && tree?.getPathText(id)) || name

const joined = (parts: (string | undefined)[], between: string) => parts.filter(Boolean).join(between)

/** "Room 214 · Sanitary", from what the entry itself tells: a list waits for no tree. */
export const placeText = ({ locName, locExtra, catName, catExtra }: Placed) =>
  joined([joined([locName, locExtra], ' '), joined([catName, catExtra], ' ')], ' · ')

export const locationText = ({ locationID, locName, locExtra }: Placed) =>
  joined([nameOf(roomLocations, locationID, locName), locExtra], ' ')

export const categoryText = (entry: Placed & Pick<TaskEvent, 'type' | 'quorlID'>) =>
  joined([nameOf(kindOf(entry.type, entry.quorlID).tree, entry.categoryID, entry.catName), entry.catExtra], ' ')
