import { lang } from '@/i18n/lang.ts'
import type { Id, RecipientsJson } from '@api/common.ts'
import { includesId, sameId } from '../text.ts'
import { people } from './people.ts'
import { quorls, type GroupRecord } from '../org/quorls.ts'
import type { SelectedNode } from '../org/trees.ts'

/** Text that was typed instead of selecting an option. */
export interface FreeTag {
  type: 'tag'
  ID: null
  name: string
  shortName?: string
}

/** An option that stands for a record with an ID, such as a user or a hotel. */
export interface SelectedEntry {
  type: 'user' | 'group' | 'quorl' | 'label'
  ID: Id
  name: string
  /** Only set for labels, and for groups that the directory lacks. */
  color?: string
}

/** An item in any input for users, places, categories or free text. */
export type TagInputItem = SelectedEntry | SelectedNode | FreeTag

/** Returns a key that is unique among items of all types. */
export const itemKey = ({ type, ID, name }: TagInputItem) => `${type}/${ID ?? name}`

export const freeTag = (name: string): FreeTag => ({ type: 'tag', ID: null, name, shortName: name })

const idsOf = (items: TagInputItem[], type: TagInputItem['type']) =>
  items.filter(item => item.type === type).map(item => Number(item.ID))

/** Converts recipients to the format of requests. */
export function recipientsToJson(items: TagInputItem[], all = false): RecipientsJson {
  return all ? { user: [], group: [], all: true } : { user: idsOf(items, 'user'), group: idsOf(items, 'group') }
}

interface JsonOptions {
  /** Leaves out users whose membership is not active. */
  onlyActive?: boolean
}

const isDeleted = ({ isPublic }: Pick<GroupRecord, 'isPublic'>) => Number(isPublic) === 2

/**
 * Converts stored recipients to selected options, groups first. Leaves out deleted groups, and users and groups that
 * the directory lacks. The caller has to handle `all`.
 */
export function jsonToRecipients(
  json: (RecipientsJson & { groups?: Id[] }) | null | undefined,
  { onlyActive = false }: JsonOptions = {},
): SelectedEntry[] {
  const groupIDs = json?.groups ?? json?.group ?? []
  const knownGroups = groupIDs.map(ID => quorls.getGroup(ID)).filter(group => group !== null)
  const groups = knownGroups.filter(group => !isDeleted(group))

  const userIDs = json?.user ?? []
  const knownUsers = userIDs.map(ID => quorls.getUser(ID)).filter(user => user !== null)
  const users = onlyActive ? knownUsers.filter(people.isActive) : knownUsers
  return [...groups.map(toGroupItem), ...users.map(toUserItem)]
}

const toGroupItem = ({ ID, name }: { ID: Id; name: string }): SelectedEntry => ({ type: 'group', ID, name })
const toUserItem = ({ ID, name }: { ID: Id; name: string }): SelectedEntry => ({ type: 'user', ID, name })

/**
 * Like `jsonToRecipients()`, for forms: keeps users and groups that the directory lacks, so that saving the form
 * doesn't remove them. The device may not know them yet, or the signed-in user may have no access to the member list.
 */
export function recipientItems({ user = [], group = [] }: RecipientsJson = {}): SelectedEntry[] {
  const unknownName = lang.t('Unknown', 'tasks')
  const groups = group.map(ID => quorls.getGroup(ID) ?? { ID, name: unknownName, isPublic: 1 as const })
  const existingGroups = groups.filter(groupRecord => !isDeleted(groupRecord))
  const users = user.map(ID => ({ ID, name: people.fromName(ID) || unknownName }))
  return [...existingGroups.map(toGroupItem), ...users.map(toUserItem)]
}

/** Whether the user is among the recipients, individually or as a member of a group. */
export const userIsInRecipients = (userID: Id, items: TagInputItem[]) =>
  items.some(({ type, ID }) => {
    if (type === 'user') return sameId(ID, userID)
    return type === 'group' && includesId(quorls.getGroup2Users(ID), userID)
  })

/**
 * Counts the external users among the recipients; a member of two groups counts twice. Skips groups whose external
 * users are all locked out by one of the `exclusionStates`.
 */
export function computeExternalUsers(items: TagInputItem[], exclusionStates: string[] = []): number {
  let count = 0
  for (const { type, ID } of items) {
    if (type === 'user') {
      count += Number(people.getIsExternal(ID))
    } else if (type === 'group') {
      const group = quorls.getGroup(ID)
      if (group && !areAllLockedOut(group, exclusionStates)) count += group.externalUserCount
    }
  }
  return count
}

/** Whether all external users of a group are locked out. Only external users have such states. */
const areAllLockedOut = ({ userStatesCount, externalUserCount }: GroupRecord, exclusionStates: string[]) =>
  exclusionStates.some(state => {
    const lockedCount = userStatesCount[state]
    return lockedCount && lockedCount === externalUserCount
  })
