import { recipientItems, type TagInputItem } from '@/core/people/recipients.ts'
import type { TemplateRecord, TemplateRights } from '@api/entries/templates.ts'

type Named = Pick<TemplateRecord, 'userRights' | 'groupRights'>
type Action = TemplateRights[string]

/** Returns the users and groups that have this permission for a template. */
export function namedWith(action: Action, { userRights, groupRights }: Named): TagInputItem[] {
  const having = (rights: TemplateRights | null) =>
    Object.entries(rights ?? {}).flatMap(([ID, right]) => (right === action ? ID : []))
  return recipientItems({ user: having(userRights), group: having(groupRights) })
}

/** Converts the selected users and groups to the permissions of a template. Those who may edit it may use it, too. */
export function rightsOf(users: TagInputItem[], editors: TagInputItem[]): Named {
  const of = (type: TagInputItem['type']) => {
    const having = (items: TagInputItem[], action: Action) =>
      items.flatMap(item => (item.type === type ? [[String(item.ID), action] as const] : []))
    const entries = [...having(users, 'use'), ...having(editors, 'edit')]
    return entries.length ? Object.fromEntries(entries) : null
  }
  return { userRights: of('user'), groupRights: of('group') }
}
