import { lang } from '@/i18n/lang.ts'
import type { Id, RecipientsJson } from '@api/common.ts'
import { sameId } from '../text.ts'
import { people } from './people.ts'
import { quorls, type GroupRecord } from '../house/quorls.ts'
import type { ChosenNode } from '../house/trees.ts'

/** A word that somebody typed in place of choosing. */
export interface FreeTag {
  type: 'tag'
  ID: null
  name: string
  shortName?: string
}

/** What was chosen from a list that has ids. */
export interface ChosenEntry {
  type: 'user' | 'group' | 'quorl' | 'room' | 'label'
  ID: Id
  name: string
  /** Of a label, and of a group that the directory lacks. */
  color?: string
}

/** What every input for people, places, categories and words holds: a list of these. */
export type TagInputItem = ChosenEntry | ChosenNode | FreeTag

/** Tells one item from another, also of another kind. */
export const itemKey = ({ type, ID, name }: TagInputItem) => `${type}/${ID ?? name}`

export const freeTag = (name: string): FreeTag => ({ type: 'tag', ID: null, name, shortName: name })

const idsOf = (items: TagInputItem[], type: TagInputItem['type']) =>
  items.filter(item => item.type === type).map(item => Number(item.ID))

/** The form in which entries send their recipients. */
export function recipientsToJson(items: TagInputItem[], all = false): RecipientsJson {
  return all ? { user: [], group: [], all: true } : { user: idsOf(items, 'user'), group: idsOf(items, 'group') }
}

interface JsonOptions {
  /** Leaves out people whose membership is not active. */
  onlyActive?: boolean
}

const isDeleted = ({ isPublic }: Pick<GroupRecord, 'isPublic'>) => Number(isPublic) === 2

/** The groups, then the people that the directory holds; deleted groups are left out. `all` is for the caller to read. */
export function jsonToRecipients(
  json: (RecipientsJson & { groups?: Id[] }) | null | undefined,
  { onlyActive = false }: JsonOptions = {},
): ChosenEntry[] {
  const groups = (json?.groups ?? json?.group ?? []).flatMap(id => quorls.getGroup(id) ?? [])
  const users = (json?.user ?? []).flatMap(id => quorls.getUser(id) ?? [])
  return [
    ...groups.filter(one => !isDeleted(one)).map(({ ID, name }) => ({ type: 'group' as const, ID, name })),
    ...users
      .filter(one => !onlyActive || people.isActive(one))
      .map(({ ID, name }) => ({ type: 'user' as const, ID, name })),
  ]
}

/**
 * The same for a form: saving it must take nobody out whom the directory lacks. The device may not know them yet, and some
 * people may not look through the members.
 */
export function itemsOfPeople({ user = [], group = [] }: RecipientsJson = {}): ChosenEntry[] {
  const unknown = lang.t('Unknown', 'tasks')
  const groups = group.map(ID => quorls.getGroup(ID) ?? { ID, name: unknown, isPublic: 1 as const })
  return [
    ...groups.filter(one => !isDeleted(one)).map(({ ID, name }) => ({ type: 'group' as const, ID, name })),
    ...user.map(ID => ({ type: 'user' as const, ID, name: people.fromName(ID) || unknown })),
  ]
}

/** Whether somebody is among the recipients, by name or as member of a group. */
export const userIsInRecipients = (userID: Id, items: TagInputItem[]) =>
  items.some(
    ({ type, ID }) =>
      (type === 'user' && sameId(ID, userID)) ||
      (type === 'group' && quorls.getGroup2Users(ID).some(id => sameId(id, userID))),
  )

/** How many external people a choice brings, each group counted by itself, without those who are locked out anyway. */
export function computeExternalUsers(items: TagInputItem[], exclusionStates: string[] = []): number {
  return items.reduce((sum, { type, ID }) => {
    if (type === 'user') return sum + Number(people.getIsExternal(ID))
    const group = type === 'group' && quorls.getGroup(ID)
    if (!group) return sum
    const isLocked = exclusionStates.some(state => {
      const count = group.userStatesCount[state]
      return count && count === group.externalUserCount
    })
    return isLocked ? sum : sum + group.externalUserCount
  }, 0)
}
