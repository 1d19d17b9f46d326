/*
 * Turns a task entry into the `ChecklistApi` that the checklist works with, or into undefined if
 * there is nothing to show. The roles are worked out separately, from the recipients, the creator
 * and the edit right.
 */
import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { Checklist } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { checklistModes } from '@api/tasks/quests.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { isPastOccurrence } from '../taskState.ts'
import type { ChecklistApi, ChecklistRoleMap } from './checklistApi.ts'

type Entry = Pick<TaskEvent, 'recipients' | 'createrID' | 'rights'>

/** Returns the roles of all users in the checklist of an entry: who answers it, and who may correct the answers. */
export function getChecklistRecipients({ recipients, createrID, rights }: Entry, me: Id): ChecklistRoleMap {
  // Starts with the current user, so that `roles[me]` exists below even if they aren't a
  // recipient.
  const roles: ChecklistRoleMap = { [me]: { roles: [] } }
  for (const { recipientID, stateString } of recipients) {
    // An inactive recipient keeps an entry, but without a role.
    roles[recipientID] = { roles: stateString === 'inactive' ? [] : ['recipient'] }
  }
  // Must follow the loop, which replaces the object of a user who is also a recipient: roles added
  // earlier would be lost.
  const ownRoles = roles[me]!.roles
  if (sameId(createrID, me)) ownRoles.push('creater')
  if (rights.edit) ownRoles.push('admin')
  return roles
}

/** Returns the checklist of a task, repair or similar entry, or undefined if it has none. */
export function getChecklistApi(entry: TaskEvent): ChecklistApi | undefined {
  const { taskID, dayID, quorlID, type, title, options, rights, locationID } = entry
  const checklist = entry.attachements.find(file => file.role === 'checklist')?.item as Checklist | undefined
  if (!checklist?.quests?.length || !membership.hasProduct('tmChecklists', quorlID)) return undefined
  // An entry in evaluation is no longer in progress, but only a done one is over.
  const isFinished = entry.stateString === 'inEvaluation' || entry.stateString === 'done'
  return {
    apiBase: 'tm2/checklists',
    subject: { taskID, dayID, quorlID, type, title },
    checklist: { ...checklist, mode: checklistModes[options.finishType] },
    responses: entry.clResponses ?? [],
    isPrivate: !entry.clResponses,
    recipients: getChecklistRecipients(entry, user.get()?.ID ?? 0),
    isOver: entry.stateString === 'done',
    isInProgress: !isFinished && !isPastOccurrence(entry),
    locationID,
    mayEditFiles: rights.edit,
    setupUrl: rights.edit ? `/walk/setup/${taskID}/${dayID}` : undefined,
  }
}
