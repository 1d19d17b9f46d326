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

const toolsOf = ({ users, groups }: AnalyticsArea, { type, ID }: SelectedEntry): AnalyticsTool[] =>
  Object.entries(type === 'group' ? groups : users).find(([key]) => key === String(ID))?.[1] ?? []

/** Returns the form values of a cluster, and the hotels that this user can't remove from it. */
export function formOfArea(area: AnalyticsArea | undefined, managed: { ID: Id }[]) {
  const people = area?.named ?? []
  const isRemovable = ({ ID }: { ID: Id }) => area?.mayChange === 'all' || managed.some(one => sameId(one.ID, ID))
  const quorls = area?.quorls ?? []
  const form: AreaForm = {
    name: area?.name ?? '',
    quorls: quorls.filter(isRemovable).map(({ ID, name }) => ({ type: 'quorl', ID, name })),
    people,
    tools: Object.fromEntries(people.map(person => [itemKey(person), toolsOf(area!, person)])),
  }
  return { form, others: quorls.filter(quorl => !isRemovable(quorl)) }
}

export function areaRequest(
  { name, quorls, people, tools }: AreaForm,
  others: { ID: Id }[],
  areaID?: Id,
  former?: SaveAnalyticsArea,
): SaveAnalyticsArea {
  const toolsByID = (type: TagInputItem['type']) =>
    Object.fromEntries(
      people.filter(person => person.type === type).map(person => [person.ID, tools[itemKey(person)] ?? []]),
    )
  return {
    name: name.trim(),
    quorls: [...quorls, ...others].flatMap(({ ID }) => ID ?? []),
    users: toolsByID('user'),
    groups: toolsByID('group'),
    ...(areaID !== undefined && { areaID, former }),
  }
}
