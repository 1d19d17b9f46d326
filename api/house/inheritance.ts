import type { CategoryTreeNode } from './trees.ts'

/** Types store what they leave to those above them in several ways: as nothing, as an empty list, or as its text. */
export function isSet(value: unknown): boolean {
  if (value === undefined || value === null || value === '' || value === '[]') return false
  if (Array.isArray(value)) return value.length > 0
  if (typeof value !== 'object') return true
  const record = value as Record<string, unknown>
  const isOfPeople = 'user' in record || 'group' in record || 'groups' in record
  return !isOfPeople || Object.values(record).some(part => (Array.isArray(part) ? part.length > 0 : Boolean(part)))
}

/** Whether a node says something of a field itself. That nobody is to be told of anything is an answer, too. */
export const saysItself = (field: string, value: unknown) =>
  isSet(value) || (field === 'notificationConfig' && Array.isArray(value))

/** What a type says by its place in the tree: the deepest node of its path that says anything. */
export const inherited = <Value = unknown>(path: CategoryTreeNode[], field: string): Value | undefined =>
  path.findLast(node => saysItself(field, node[field]))?.[field] as Value | undefined

/** The same for a record of which each node may say a part. */
export const inheritedRecord = (path: CategoryTreeNode[], field: string): Record<string, unknown> =>
  Object.fromEntries(
    path
      .flatMap(node => (isSet(node[field]) ? Object.entries(node[field] as object) : []))
      .filter(([, value]) => isSet(value)),
  )
