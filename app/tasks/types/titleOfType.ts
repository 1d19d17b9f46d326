import { lang } from '@/i18n/lang.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'

/** Returns the title above the form of a type. */
export function titleOfType({ name }: CategoryTreeNode, adds: boolean, isRoot: boolean) {
  if (isRoot) return adds ? lang.t('New type', 'tasks') : lang.t('All types', 'tasks')
  const names = { '%type': name }
  return adds ? lang.t('New subtype of %type', 'tasks', names) : lang.t('Edit %type', 'tasks', names)
}
