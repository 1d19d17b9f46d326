import { itemKey, type SelectedEntry, type TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { AnalyticsArea, AnalyticsTool, SaveAnalyticsArea } from '@api/analytics/statistics.ts'

export interface AreaForm {
  name: string
  quorls: TagInputItem[]
  people: TagInputItem[]
  /** The tools that each user or group may analyse, by item key. Removing and adding someone again clears them. */
  tools: Record<string, AnalyticsTool[]>
}

/** Returns the tools that a user or group may analyse. */
function toolsOf({ users, groups }: AnalyticsArea, { type, ID }: SelectedEntry): AnalyticsTool[] {
  // If there are no users or groups, the server sends an empty list instead of an object.
  const toolsByID = (type === 'group' ? groups : users) as Record<string, AnalyticsTool[]>
  return toolsByID[ID] ?? []
}

/** Returns the form values of a cluster, and the hotels that this user can't remove from it. */
export function formOfArea(area: AnalyticsArea | undefined, manageableHotels: { ID: Id }[]) {
  const people = area?.named ?? []
  const hotels = area?.quorls ?? []
  const isRemovable = ({ ID }: { ID: Id }) =>
    area?.mayChange === 'all' || manageableHotels.some(hotel => sameId(hotel.ID, ID))
  const form: AreaForm = {
    name: area?.name ?? '',
    quorls: hotels.filter(isRemovable).map(({ ID, name }) => ({ type: 'quorl', ID, name })),
    people,
    tools: Object.fromEntries(people.map(person => [itemKey(person), toolsOf(area!, person)])),
  }
  return { form, foreignHotels: hotels.filter(hotel => !isRemovable(hotel)) }
}

/**
 * Returns the request that saves a cluster. `foreignHotels` are those that the user can't remove. An existing cluster has
 * an `areaID`, and `former` is its request without changes, so that the server can merge changes of others.
 */
export function areaRequest(
  { name, quorls, people, tools }: AreaForm,
  foreignHotels: { ID: Id }[],
  areaID?: Id,
  former?: SaveAnalyticsArea,
): SaveAnalyticsArea {
  const toolsByID = (type: 'user' | 'group') => {
    const peopleOfType = people.filter(person => person.type === type)
    return Object.fromEntries(peopleOfType.map(person => [person.ID, tools[itemKey(person)] ?? []]))
  }
  const request: SaveAnalyticsArea = {
    name: name.trim(),
    quorls: [...quorls, ...foreignHotels].map(({ ID }) => ID).filter(ID => ID !== null),
    users: toolsByID('user'),
    groups: toolsByID('group'),
  }
  return areaID === undefined ? request : { ...request, areaID, former }
}
