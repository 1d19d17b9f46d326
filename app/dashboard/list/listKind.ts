import { getIcon } from '@/ui/icons.ts'
import type { ModuleKind } from '../moduleKind.ts'
import { toolOf } from './boardLists.ts'
import { listHeading } from './listHeading.ts'
import { listOptions } from './listOptions.ts'

export const listKind: ModuleKind<'list'> = {
  heading: listHeading,
  icon: ({ type }) => getIcon(type === 'activities' ? 'activity' : (toolOf(type)?.icon ?? type)),
  options: listOptions,
}
