import { itemsOfPeople, type TagInputItem } from '@/core/people/recipients.ts'
import type { TemplateRecord, TemplateRights } from '@api/entries/templates.ts'

type Named = Pick<TemplateRecord, 'userRights' | 'groupRights'>
type Action = TemplateRights[string]

/** Those who have this right by name. */
export function namedWith(action: Action, { userRights, groupRights }: Named): TagInputItem[] {
  const having = (rights: TemplateRights | null) =>
    Object.entries(rights ?? {}).flatMap(([ID, right]) => (right === action ? ID : []))
  return itemsOfPeople({ user: having(userRights), group: having(groupRights) })
}

/** Whoever may change a template may use it, too. */
export function rightsOf(users: TagInputItem[], editors: TagInputItem[]): Named {
  const of = (type: TagInputItem['type']) => {
    const having = (items: TagInputItem[], action: Action) =>
      items.flatMap(item => (item.type === type ? [[String(item.ID), action] as const] : []))
    const entries = [...having(users, 'use'), ...having(editors, 'edit')]
    return entries.length ? Object.fromEntries(entries) : null
  }
  return { userRights: of('user'), groupRights: of('group') }
}
