import { recipientItems, recipientsToJson, type TagInputItem } from '@/core/people/recipients.ts'
import type { HandbookCategory } from '@api/posts/articles.ts'
import type { Id, RecipientsJson } from '@api/common.ts'
import { inheritedValue } from '@api/org/inheritance.ts'

/**
 * Whether changes of articles need approval: not at all, by the users named in this category, or as in the category
 * above.
 */
export const approvalSettings = { none: 0, own: 1, above: 2 } as const
type ApprovalSetting = (typeof approvalSettings)[keyof typeof approvalSettings]

export interface CategoryForm {
  name: string
  ownRead: boolean
  read: TagInputItem[]
  ownEdit: boolean
  edit: TagInputItem[]
  approve: ApprovalSetting
  approvers: TagInputItem[]
  approveCount: number
  /** Template for new articles. */
  defaultTemplateID: Id | null
}

type Permission = 'readPermission' | 'editPermission' | 'approvalPermission'

const settingOf = ({ approvalPermission }: HandbookCategory, isRoot: boolean): ApprovalSetting => {
  if (approvalPermission === 0) return approvalSettings.none
  if (approvalPermission) return approvalSettings.own
  return isRoot ? approvalSettings.none : approvalSettings.above
}

/** Converts a permission to selected options. It is 0 or missing if the category doesn't name any people. */
const peopleOf = (permission: RecipientsJson | 0 | null | undefined) => (permission ? recipientItems(permission) : [])

/** Returns the form values for a category's own settings, without inherited ones. */
export function categoryForm(category: HandbookCategory, isRoot: boolean): CategoryForm {
  const { name, readPermission, editPermission, approvalPermission, approveCount, defaultTemplateID = null } = category
  return {
    name,
    ownRead: Boolean(readPermission),
    read: peopleOf(readPermission),
    ownEdit: Boolean(editPermission),
    edit: peopleOf(editPermission),
    approve: settingOf(category, isRoot),
    approvers: peopleOf(approvalPermission),
    approveCount: Number(approveCount ?? 1),
    defaultTemplateID,
  }
}

/** Whether several approvals can be required: only if several users can approve. */
export const canRequireSeveral = ({ approvers }: Pick<CategoryForm, 'approvers'>) =>
  approvers.length > 1 || approvers[0]?.type === 'group'

export function categoryRequest(form: CategoryForm) {
  const needsApproval = form.approve !== approvalSettings.none
  // If the category above decides on approvals, this category names no approvers.
  const approvers = form.approve === approvalSettings.own ? form.approvers : []
  const approveCount = canRequireSeveral(form) ? form.approveCount : 1
  return {
    name: form.name.trim(),
    readRights: form.ownRead ? recipientsToJson(form.read) : null,
    editRights: form.ownEdit ? recipientsToJson(form.edit) : null,
    approvalBy: needsApproval ? recipientsToJson(approvers) : null,
    approveCount: needsApproval ? approveCount : null,
    approvalSetting: form.approve,
    defaultTemplateID: form.defaultTemplateID,
  }
}

/**
 * Returns the users and groups who have a permission in a category that inherits it. `path` contains the categories
 * above.
 */
export const inheritedFrom = (path: HandbookCategory[], permission: Permission): TagInputItem[] =>
  peopleOf(inheritedValue<RecipientsJson | 0>(path, permission))
