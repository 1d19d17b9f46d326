import { itemKey, type ChosenEntry, type TagInputItem } from '@/core/people/recipients.ts'
import { sameId } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { AnalyticsArea, AnalyticsTool, SaveAnalyticsArea } from '@api/analytics/statistics.ts'

export interface AreaForm {
  name: string
  quorls: TagInputItem[]
  people: TagInputItem[]
  /** What each of them may analyse, by the key of the item. Who is taken out and chosen again begins anew. */
  tools: Record<string, AnalyticsTool[]>
}

const toolsOf = ({ users, groups }: AnalyticsArea, { type, ID }: ChosenEntry): AnalyticsTool[] =>
  Object.entries(type === 'group' ? groups : users).find(([key]) => key === String(ID))?.[1] ?? []

/** What somebody may change of a cluster, and those of its hotels that are not hers to take out. */
export function formOfArea(area: AnalyticsArea | undefined, managed: { ID: Id }[]) {
  const people = area?.named ?? []
  const isHers = ({ ID }: { ID: Id }) => area?.mayChange === 'all' || managed.some(one => sameId(one.ID, ID))
  const quorls = area?.quorls ?? []
  const form: AreaForm = {
    name: area?.name ?? '',
    quorls: quorls.filter(isHers).map(({ ID, name }) => ({ type: 'quorl', ID, name })),
    people,
    tools: Object.fromEntries(people.map(one => [itemKey(one), toolsOf(area!, one)])),
  }
  return { form, others: quorls.filter(one => !isHers(one)) }
}

export function areaRequest(
  { name, quorls, people, tools }: AreaForm,
  others: { ID: Id }[],
  areaID?: Id,
  former?: SaveAnalyticsArea,
): SaveAnalyticsArea {
  const named = (type: TagInputItem['type']) =>
    Object.fromEntries(people.filter(one => one.type === type).map(one => [one.ID, tools[itemKey(one)] ?? []]))
  return {
    name: name.trim(),
    quorls: [...quorls, ...others].flatMap(({ ID }) => ID ?? []),
    users: named('user'),
    groups: named('group'),
    ...(areaID !== undefined && { areaID, former }),
  }
}
