import { user } from '@/core/session/user.ts'
import type { ChecklistApi, ChecklistRole, ChecklistRoleMap } from '@/tasks/checklists/checklistApi.ts'
import type { Id } from '@api/common.ts'
import type { PostRecord } from '@api/posts/posts.ts'

const answering: ChecklistRole[] = ['recipient', 'creater']

/** Who answers the checklist of a handover, and who put its questions. */
export function getChecklistRecipients({ roles }: Pick<PostRecord, 'roles'>, me: Id): ChecklistRoleMap {
  const people: ChecklistRoleMap = { [me]: { roles: [] } }
  for (const { recipientID, recipientRoles = '' } of roles) {
    const words = recipientRoles.split(/\W+/)
    if (recipientID) people[recipientID] = { roles: answering.filter(role => words.includes(role)) }
  }
  return people
}

/** The checklist of a handover; nothing when there is none. */
export function getChecklistApi(handover: PostRecord): ChecklistApi | undefined {
  const { ID, quorlID, title, checklist } = handover
  if (!checklist?.quests.length) return undefined
  return {
    apiBase: 'handover/checklists',
    // By the last four, others find the handover: what is made from an answer, or who is told that one was refused.
    subject: { handoverID: ID, ID, type: 'handover', quorlID, title },
    checklist,
    responses: checklist.responses,
    recipients: getChecklistRecipients(handover, user.get()?.ID ?? 0),
  }
}
