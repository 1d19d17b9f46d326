import { user } from '@/core/session/user.ts'
import type { ChecklistApi, ChecklistRole, ChecklistRoleMap } from '@/tasks/checklists/checklistApi.ts'
import type { Id } from '@api/common.ts'
import type { PostRecord } from '@api/posts/posts.ts'

const answeringRoles: ChecklistRole[] = ['recipient', 'creater']

/** Returns who may answer a handover's checklist, and who wrote it. */
export function getChecklistRecipients({ roles }: Pick<PostRecord, 'roles'>, me: Id): ChecklistRoleMap {
  const people: ChecklistRoleMap = { [me]: { roles: [] } }
  for (const { recipientID, recipientRoles = '' } of roles) {
    const roleNames = recipientRoles.split(/\W+/)
    if (recipientID) people[recipientID] = { roles: answeringRoles.filter(role => roleNames.includes(role)) }
  }
  return people
}

/** Returns the checklist of a handover, if it has one. */
export function getChecklistApi(handover: PostRecord): ChecklistApi | undefined {
  const { ID, quorlID, title, checklist } = handover
  if (!checklist?.quests.length) return undefined
  return {
    apiBase: 'handover/checklists',
    // The last four fields identify the handover, for follow-ups and for messages about rejected answers.
    subject: { handoverID: ID, ID, type: 'handover', quorlID, title },
    checklist,
    responses: checklist.responses,
    recipients: getChecklistRecipients(handover, user.get()?.ID ?? 0),
  }
}
