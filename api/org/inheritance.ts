import type { CategoryTreeNode } from './trees.ts'

/** Whether a value is set, not inherited. "Not set" is stored in several ways: as nothing, an empty list, or "[]". */
export function isSet(value: unknown): boolean {
  if (value === undefined || value === null || value === '' || value === '[]') return false
  if (Array.isArray(value)) return value.length > 0
  if (typeof value !== 'object') return true
  const record = value as Record<string, unknown>
  const isRecipientList = 'user' in record || 'group' in record || 'groups' in record
  if (!isRecipientList) return true
  // A list without any recipients counts as not set.
  return Object.values(record).some(part => (Array.isArray(part) ? part.length > 0 : Boolean(part)))
}

/** Whether a node sets a field itself. An empty `notificationConfig` is a setting, too: nobody is notified. */
export const setsField = (field: string, value: unknown) =>
  isSet(value) || (field === 'notificationConfig' && Array.isArray(value))

/** Returns the value of the deepest node on the path that sets the field. */
export const inheritedValue = <Value = unknown>(path: CategoryTreeNode[], field: string): Value | undefined =>
  path.findLast(node => setsField(field, node[field]))?.[field] as Value | undefined

/** Like `inheritedValue()`, for an object whose properties can come from different nodes. */
export function inheritedRecord(path: CategoryTreeNode[], field: string): Record<string, unknown> {
  const records = path.map(node => node[field]).filter(isSet)
  const properties = records.flatMap(record => Object.entries(record as object))
  // If several nodes set a property, the last one counts, which is the deepest.
  return Object.fromEntries(properties.filter(([, value]) => isSet(value)))
}
