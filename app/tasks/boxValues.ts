import { people } from '@/core/people/people.ts'
import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { ActionBoxButton, ActionBoxValue, TaskAction } from '@api/tasks/taskActions.ts'
import type { TaskButton } from './taskActions.ts'
import { tmToolType } from '@/core/house/tmToolType.ts'

/** Stored lists come as JSON texts, also as one object, as an empty text or not at all. */
function parseJson<T>(value: unknown): T[] {
  if (typeof value !== 'string') return value ? ([value].flat() as T[]) : []
  try {
    return [JSON.parse(value) ?? []].flat() as T[]
  } catch {
    return []
  }
}

interface Place {
  key?: string
  ID?: Id
  freetext?: string
}

/** "Lift > Cabin, behind the mirror": the way to a chosen node, and what was typed after it. */
function parseTreeJson(value: unknown, key?: string): string {
  const places = parseJson<Place>(value)
  const [first] = places
  const tree = key ?? first?.key
  const path = first?.ID && tree ? tmToolType.getSpecialApiForKey(tree).getPathText(first.ID) : ''
  return [path, ...places.map(({ freetext }) => freetext)].filter(Boolean).join(' ')
}

const named = ({ type, ID }: { type: string; ID: Id }) =>
  type === 'user' ? people.fromName(ID) : people.getGroupName(ID)

/** A value in words; those that are more than words have a place of their own. */
export function valueText({ type, value }: ActionBoxValue): string {
  if (type === 'number') return lang.number(String(value ?? ''))
  if (type === 'bool') return hasValue(value) ? '✓' : '✗'
  if (type === 'tree') return parseTreeJson(value)
  if (type === 'user_group') return lang.list(parseJson<{ type: string; ID: Id }>(value).map(named))
  return String(value ?? '')
}

/** The offered action that a button stands for. One that isn't offered leads nowhere, so it isn't shown. */
export function boxAction(action: ActionBoxButton['action'], offered: TaskButton[]): TaskButton | undefined {
  const name = typeof action === 'string' ? action : (action as TaskAction | undefined)?.action
  const known = offered.find(button => button.action.action === name)
  return known && typeof action === 'object' ? { ...known, action } : known
}
