import { people } from '@/core/people/people.ts'
import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { ActionBoxButton, ActionBoxValue, TaskAction } from '@api/tasks/taskActions.ts'
import type { TaskButton } from './taskActions.ts'
import { tmToolType } from '@/core/org/tmToolType.ts'

/** Parses a stored list, which may be a JSON array, a single object, an empty text or undefined. */
function parseJson<T>(value: unknown): T[] {
  if (typeof value !== 'string') return value ? ([value].flat() as T[]) : []
  try {
    return [JSON.parse(value) ?? []].flat() as T[]
  } catch {
    return []
  }
}

interface TreeValue {
  key?: string
  ID?: Id
  freetext?: string
}

/** Returns the path of the selected tree node and the free text, such as "Lift > Cabin, behind the mirror". */
function parseTreeJson(value: unknown, key?: string): string {
  const selections = parseJson<TreeValue>(value)
  const [first] = selections
  const treeKey = key ?? first?.key
  const path = first?.ID && treeKey ? tmToolType.getSpecialApiForKey(treeKey).getPathText(first.ID) : ''
  const freeTexts = selections.map(({ freetext }) => freetext)
  return [path, ...freeTexts].filter(Boolean).join(' ')
}

const nameOf = ({ type, ID }: { type: string; ID: Id }) =>
  type === 'user' ? people.fromName(ID) : people.getGroupName(ID)

/** Formats the value of a custom field as text. Types that need more than text have their own components. */
export function valueText({ type, value, key }: ActionBoxValue): string {
  if (type === 'number') return lang.number(String(value ?? ''))
  if (type === 'bool') return hasValue(value) ? '✓' : '✗'
  if (type === 'tree') return parseTreeJson(value, key)
  if (type === 'user_group') return lang.list(parseJson<{ type: string; ID: Id }>(value).map(nameOf))
  return String(value ?? '')
}

/**
 * Returns the action that a button triggers, or undefined if the server doesn't offer this action: then the button is
 * hidden.
 */
export function boxAction(action: ActionBoxButton['action'], offered: TaskButton[]): TaskButton | undefined {
  const name = typeof action === 'string' ? action : (action as TaskAction | undefined)?.action
  const offeredButton = offered.find(button => button.action.action === name)
  // An action that the box defines itself has its own fields.
  if (offeredButton && typeof action === 'object') return { ...offeredButton, action }
  return offeredButton
}
