import { freeTag, recipientItems, type TagInputItem } from '@/core/people/recipients.ts'
import { tmToolType } from '@/core/org/tmToolType.ts'
import { hasValue } from '@/core/text.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import { parseStoredNumber } from '@api/numbers.ts'
import type { ActionFieldValue } from '@api/tasks/taskActions.ts'
import { isEmpty, type AnyValues, type FormField } from './formFields.ts'
import CreateEntryField from '../inputs/CreateEntryField.vue'
import { richTextInput } from '../inputs/richTextInput.ts'

const treeOf = ({ meta }: GenericField) => tmToolType.getSpecialApiForKey(String(meta?.key ?? ''))

/** Converts a field that the server describes to a form field. Returns false for a hidden field. */
export function formFieldOf(field: GenericField, quorlID?: Id): FormField | false {
  const { name, type, meta = {} } = field
  const common = { name, label: field.label ?? '', required: !hasValue(field.optional) }
  const pickerSettings = { headline: meta.headline, quorlID: meta.quorlID ?? quorlID }
  switch (type) {
    case 'hidden':
      return false
    case 'bool':
      // A checkbox is never required, since "No" is an answer, too.
      return { ...common, type: 'flag', required: false }
    case 'number': {
      const [min, max] = [parseStoredNumber(meta.min), parseStoredNumber(meta.max)]
      const slider = min !== undefined && max !== undefined && !meta.hideSlider
      return { ...common, type: 'number', min, max, step: parseStoredNumber(meta.step), slider }
    }
    case 'time':
      if (meta.hideDate) return { ...common, type: 'time' }
      // Allow past dates, such as the time since when something has been broken.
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
        ...pickerSettings,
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
      return { ...common, ...pickerSettings, type: 'tree', tree: treeOf(field), freetext: hasValue(meta.freetext) }
    case 'post':
      return { ...common, type: 'own', component: CreateEntryField, settings: { meta } }
    case 'text':
      return richTextInput.value && !meta.simpleTextField
        ? { ...common, type: 'own', component: richTextInput.value }
        : { ...common, type: 'longText' }
    default:
      return { ...common, type: 'text' }
  }
}

type StoredItem = { type?: string; ID?: Id; freetext?: string }

function readItems(field: GenericField, text: string): TagInputItem[] {
  let stored: StoredItem[]
  try {
    stored = [JSON.parse(text || '[]') as StoredItem | StoredItem[]].flat()
  } catch {
    return []
  }
  if (field.type === 'tree') {
    return stored.flatMap(({ ID, freetext }) =>
      freetext ? freeTag(freetext) : (ID && treeOf(field).getFormItem(ID)) || [],
    )
  }
  const idsOf = (isUser: boolean) => stored.flatMap(({ type, ID }) => ((type === 'user') === isUser && ID) || [])
  return recipientItems({ user: idsOf(true), group: idsOf(false) })
}

/** Returns the initial value of a field that the server describes. */
export function firstValue(field: GenericField): unknown {
  const initial = isEmpty(field.value) ? field.defaultValue : field.value
  switch (field.type) {
    case 'bool':
      return hasValue(initial)
    case 'user_group':
    case 'tree':
      return typeof initial === 'string' ? readItems(field, initial) : (initial ?? [])
    case 'number':
    case 'time':
      return isEmpty(initial) ? null : Number(initial)
    default:
      return initial ?? (field.type === 'string' || field.type === 'text' ? '' : null)
  }
}

export const firstValues = (fields: GenericField[]): AnyValues =>
  Object.fromEntries(fields.map(field => [field.name, firstValue(field)]))

function sentValue(field: GenericField, value: unknown): unknown {
  if (field.type !== 'user_group' && field.type !== 'tree') return value
  const items = value as TagInputItem[]
  if (field.type === 'user_group') return items.map(({ type, ID }) => ({ type, ID }))
  const nodes = items.filter(({ type }) => type !== 'tag')
  const freeTexts = items.filter(({ type }) => type === 'tag').map(({ name }) => name)
  return [
    ...nodes.map(({ ID }) => ({ treeID: treeOf(field).find(ID!)?.treeID, ID })),
    ...(freeTexts.length ? [{ freetext: freeTexts.join(' ') }] : []),
  ]
}

const isFilled = ({ type }: GenericField, value: unknown) => type === 'hidden' || type === 'bool' || !isEmpty(value)

/** Converts the form values to the format of requests. Empty fields are left out. */
export const sentFields = (fields: GenericField[], values: AnyValues): ActionFieldValue[] =>
  fields
    .filter(field => isFilled(field, values[field.name]))
    .map(field => ({ name: field.name, value: sentValue(field, values[field.name]), meta: field.meta }))

/**
 * Returns the values that a selected category sets in other fields. Every node on its path may define values; the
 * deepest one wins.
 */
export function treeDefaults(field: GenericField, item: TagInputItem, fields: GenericField[]): AnyValues {
  const path = (item.ID && treeOf(field).getPath(item.ID)) || []
  const definedValue = (name: string) =>
    path.map(node => (node.additionalFields as AnyValues | undefined)?.[name]).findLast(value => !isEmpty(value))
  return Object.fromEntries(
    fields.flatMap(one => {
      const value = definedValue(one.name)
      return value === undefined ? [] : [[one.name, firstValue({ ...one, value })]]
    }),
  )
}
