import { membership } from '@/core/people/membership.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import type { Checklist } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { checklistModes } from '@api/tasks/quests.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { isOfFormerDay } from '../taskState.ts'
import type { ChecklistApi, ChecklistRole, ChecklistRoleMap } from './checklistApi.ts'

type Entry = Pick<TaskEvent, 'recipients' | 'createrID' | 'rights'>

/** Who answers the checklist of an entry, and who may put answers right. */
export function getChecklistRecipients({ recipients, createrID, rights }: Entry, me: Id): ChecklistRoleMap {
  const roles: ChecklistRoleMap = { [me]: { roles: [] } }
  for (const { recipientID, stateString } of recipients) {
    roles[recipientID] = { roles: stateString === 'inactive' ? [] : ['recipient'] }
  }
  const own: ChecklistRole[] = [
    ...(sameId(createrID, me) ? ['creater' as const] : []),
    ...(rights.edit ? ['admin' as const] : []),
  ]
  roles[me]!.roles.push(...own)
  return roles
}

/** The checklist of a task, a repair and their like; nothing when there is none. */
export function getChecklistApi(entry: TaskEvent): ChecklistApi | undefined {
  const { taskID, dayID, quorlID, type, title, options, rights, locationID } = entry
  const checklist = entry.attachements.find(one => one.role === 'checklist')?.item as Checklist | undefined
  if (!checklist?.quests?.length || !membership.hasProduct('tmChecklists', quorlID)) return undefined
  return {
    apiBase: 'tm2/checklists',
    subject: { taskID, dayID, quorlID, type, title },
    checklist: { ...checklist, mode: checklistModes[options.finishType] },
    responses: entry.clResponses ?? [],
    isPrivate: !entry.clResponses,
    recipients: getChecklistRecipients(entry, user.get()?.ID ?? 0),
    isOver: entry.stateString === 'done',
    isUnderWay: !['inEvaluation', 'done'].includes(entry.stateString) && !isOfFormerDay(entry),
    locationID,
    mayEditFiles: rights.edit,
    ...(rights.edit && { setupUrl: `/walk/setup/${taskID}/${dayID}` }),
  }
}
