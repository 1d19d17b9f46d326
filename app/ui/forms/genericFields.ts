import { freeTag, itemsOfPeople, type TagInputItem } from '@/core/people/recipients.ts'
import { tmToolType } from '@/core/house/tmToolType.ts'
import { hasValue } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import { storedNumber } from '@api/numbers.ts'
import type { ActionFieldValue } from '@api/tasks/taskActions.ts'
import { isEmpty, type AnyValues, type FormField } from './formFields.ts'
import PostField from '../inputs/PostField.vue'
import { richTextInput } from '../inputs/richTextInput.ts'

const treeOf = ({ meta }: GenericField) => tmToolType.getSpecialApiForKey(String(meta?.key ?? ''))

/** A field that the server describes, as forms draw it; false for one that only travels along. */
export function formFieldOf(field: GenericField, quorlID?: Id): FormField | false {
  const { name, type, meta = {} } = field
  const common = { name, label: field.label ?? '', required: !hasValue(field.optional) }
  const picking = { headline: meta.headline, quorlID: meta.quorlID ?? quorlID }
  switch (type) {
    case 'hidden':
      return false
    case 'bool':
      // "No" is an answer.
      return { ...common, type: 'flag', required: false }
    case 'number': {
      const [min, max] = [storedNumber(meta.min), storedNumber(meta.max)]
      const slider = min !== undefined && max !== undefined && !meta.hideSlider
      return { ...common, type: 'number', min, max, step: storedNumber(meta.step), slider }
    }
    case 'time':
      if (meta.hideDate) return { ...common, type: 'time' }
      // It may be since when a thing is broken.
      return { ...common, type: meta.hideTime ? 'date' : 'datetime', isPlanned: false }
    case 'select':
      return { ...common, type: 'choice', options: meta.options ?? [] }
    case 'radio':
      return { ...common, type: 'radio', options: meta.options ?? [], isVertical: hasValue(meta.verticalOrient) }
    case 'user_group': {
      const { selectUsers, selectGroups, inactiveUsers, restrictUsers, restrictGroups, maxSelect } = meta
      const criteria = meta.exclusionCriteria as { key: string }[] | undefined
      return {
        ...common,
        ...picking,
        type: 'people',
        max: maxSelect,
        restrictUsers,
        restrictGroups,
        users: Boolean(selectUsers),
        groups: Boolean(selectGroups),
        includeInactive: Boolean(inactiveUsers),
        exclusionStates: criteria?.map(one => (typeof one === 'string' ? one : one.key)),
      }
    }
    case 'tree':
      return { ...common, ...picking, type: 'tree', tree: treeOf(field), freetext: hasValue(meta.freetext) }
    case 'post':
      return { ...common, type: 'own', component: PostField, settings: { meta } }
    case 'text':
      return richTextInput.value && !meta.simpleTextField
        ? { ...common, type: 'own', component: richTextInput.value }
        : { ...common, type: 'longText' }
    default:
      return { ...common, type: 'text' }
  }
}

type Stored = { type?: string; ID?: Id; freetext?: string }

function readItems(field: GenericField, text: string): TagInputItem[] {
  let stored: Stored[]
  try {
    stored = [JSON.parse(text || '[]') as Stored | Stored[]].flat()
  } catch {
    return []
  }
  if (field.type === 'tree') {
    return stored.flatMap(({ ID, freetext }) =>
      freetext ? freeTag(freetext) : (ID && treeOf(field).getKept(ID)) || [],
    )
  }
  const idsOf = (isUser: boolean) => stored.flatMap(({ type, ID }) => ((type === 'user') === isUser && ID) || [])
  return itemsOfPeople({ user: idsOf(true), group: idsOf(false) })
}

/** What stands in a field when nobody has touched it. */
export function firstValue(field: GenericField): unknown {
  const given = isEmpty(field.value) ? field.defaultValue : field.value
  switch (field.type) {
    case 'bool':
      return hasValue(given)
    case 'user_group':
    case 'tree':
      return typeof given === 'string' ? readItems(field, given) : (given ?? [])
    case 'number':
    case 'time':
      return isEmpty(given) ? null : Number(given)
    default:
      return given ?? (field.type === 'string' || field.type === 'text' ? '' : null)
  }
}

export const firstValues = (fields: GenericField[]): AnyValues =>
  Object.fromEntries(fields.map(field => [field.name, firstValue(field)]))

function sentValue(field: GenericField, value: unknown): unknown {
  if (field.type !== 'user_group' && field.type !== 'tree') return value
  const items = value as TagInputItem[]
  if (field.type === 'user_group') return items.map(({ type, ID }) => ({ type, ID }))
  const nodes = items.filter(({ type }) => type !== 'tag')
  const words = items.filter(({ type }) => type === 'tag').map(({ name }) => name)
  return [
    ...nodes.map(({ ID }) => ({ treeID: treeOf(field).find(ID!)?.treeID, ID })),
    ...(words.length ? [{ freetext: words.join(' ') }] : []),
  ]
}

const isGiven = ({ type }: GenericField, value: unknown) => type === 'hidden' || type === 'bool' || !isEmpty(value)

/** The filled fields as they travel; those that were left empty don't. */
export const sentFields = (fields: GenericField[], values: AnyValues): ActionFieldValue[] =>
  fields
    .filter(field => isGiven(field, values[field.name]))
    .map(field => ({ name: field.name, value: sentValue(field, values[field.name]), meta: field.meta }))

/** What a chosen node sets other fields to: each node on the way may say it, and the deepest holds. */
export function treeDefaults(field: GenericField, item: TagInputItem, fields: GenericField[]): AnyValues {
  const path = (item.ID && treeOf(field).getPath(item.ID)) || []
  const saidOf = (name: string) =>
    path.map(node => (node.additionalFields as AnyValues | undefined)?.[name]).findLast(value => !isEmpty(value))
  return Object.fromEntries(
    fields.flatMap(one => {
      const value = saidOf(one.name)
      return value === undefined ? [] : [[one.name, firstValue({ ...one, value })]]
    }),
  )
}
