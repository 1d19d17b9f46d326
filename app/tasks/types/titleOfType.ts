import { lang } from '@/i18n/lang.ts'
import type { CategoryTreeNode } from '@api/trees.ts'

/** What a manager of types says above the form of one. */
export function titleOfType({ name }: CategoryTreeNode, adds: boolean, isRoot: boolean) {
  if (isRoot) return adds ? lang.t('New type', 'tasks') : lang.t('All types', 'tasks')
  const names = { '%typeName': name }
  return adds ? lang.t('Add sub type to %typeName', 'tasks', names) : lang.t('Edit type %typeName', 'tasks', names)
}
