import { recipientItems, type TagInputItem } from '@/core/people/recipients.ts'
import type { TemplateRecord, TemplateRights } from '@api/entries/templates.ts'

type Named = Pick<TemplateRecord, 'userRights' | 'groupRights'>
type Action = TemplateRights[string]

/** Returns the users and groups that have this permission for a template. */
export function namedWith(action: Action, { userRights, groupRights }: Named): TagInputItem[] {
  const idsIn = (rights: TemplateRights | null) => Object.keys(rights ?? {}).filter(ID => rights![ID] === action)
  return recipientItems({ user: idsIn(userRights), group: idsIn(groupRights) })
}

/** Converts the selected users and groups to the permissions of a template. Those who may edit it may use it, too. */
export function rightsOf(users: TagInputItem[], editors: TagInputItem[]): Named {
  return {
    userRights: rightsOfType('user', users, editors),
    groupRights: rightsOfType('group', users, editors),
  }
}

/** Returns the permissions of the selected users, or those of the groups. Null if there are none. */
function rightsOfType(type: 'user' | 'group', users: TagInputItem[], editors: TagInputItem[]): TemplateRights | null {
  const rights: TemplateRights = {}
  for (const item of users) if (item.type === type) rights[String(item.ID)] = 'use'
  // Add the editors last, since "edit" includes "use".
  for (const item of editors) if (item.type === type) rights[String(item.ID)] = 'edit'
  return Object.keys(rights).length ? rights : null
}
