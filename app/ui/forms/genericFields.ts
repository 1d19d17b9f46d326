import { freeTag, recipientItems, type TagInputItem } from '@/core/people/recipients.ts'
import { tmToolType } from '@/core/org/tmToolType.ts'
import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import { parseStoredNumber } from '@api/numbers.ts'
import type { ActionFieldValue } from '@api/tasks/taskActions.ts'
import { isEmpty, type AnyValues, type FieldOption, type FormField } from './formFields.ts'
import CreateEntryField from '../inputs/CreateEntryField.vue'
import { richTextInput } from '../inputs/richTextInput.ts'

const treeOf = ({ meta }: GenericField) => tmToolType.getSpecialApiForKey(String(meta?.key ?? ''))

/** Returns the options of a field. If it is optional, the first one removes a selection that was made by mistake. */
function optionsOf({ optional, meta: { options = [] } = {} }: GenericField): FieldOption[] {
  return hasValue(optional) ? [{ value: null, label: lang.t('Not specified', 'mobileApp') }, ...options] : options
}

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
      const min = parseStoredNumber(meta.min)
      const max = parseStoredNumber(meta.max)
      const slider = min !== undefined && max !== undefined && !meta.hideSlider
      return { ...common, type: 'number', min, max, step: parseStoredNumber(meta.step), slider }
    }
    case 'time':
      if (meta.hideDate) return { ...common, type: 'time' }
      // Allow past dates, such as the time since when something has been broken.
      return { ...common, type: meta.hideTime ? 'date' : 'datetime', isPlanned: false }
    case 'select':
      return { ...common, type: 'choice', options: optionsOf(field) }
    case 'radio':
      return { ...common, type: 'radio', options: optionsOf(field), isVertical: hasValue(meta.verticalOrient) }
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
        exclusionStates: criteria?.map(criterion => (typeof criterion === 'string' ? criterion : criterion.key)),
      }
    }
    case 'tree':
      return { ...common, ...pickerSettings, type: 'tree', tree: treeOf(field), freetext: hasValue(meta.freetext) }
    case 'post':
      return { ...common, type: 'own', component: CreateEntryField, settings: { meta } }
    case 'text':
      if (meta.simpleTextField || !richTextInput.value) return { ...common, type: 'longText' }
      return { ...common, type: 'own', component: richTextInput.value }
    default:
      return { ...common, type: 'text' }
  }
}

/** A selected user, group or tree node as the server stores it, or free text instead of a node. */
type StoredItem = { type?: string; ID?: Id; freetext?: string }

/** Parses a single item or a list, such as `[{"type":"user","ID":5}]`. */
function parseStoredItems(text: string): StoredItem[] {
  try {
    return [JSON.parse(text || '[]') as StoredItem | StoredItem[]].flat()
  } catch {
    return []
  }
}

function parseTreeItems(field: GenericField, text: string): TagInputItem[] {
  const items: TagInputItem[] = []
  for (const { ID, freetext } of parseStoredItems(text)) {
    const item = freetext ? freeTag(freetext) : ID && treeOf(field).getFormItem(ID)
    if (item) items.push(item)
  }
  return items
}

function parseRecipients(text: string): TagInputItem[] {
  const storedItems = parseStoredItems(text).filter(({ ID }) => ID)
  const users = storedItems.filter(({ type }) => type === 'user')
  const groups = storedItems.filter(({ type }) => type !== 'user')
  return recipientItems({ user: users.map(({ ID }) => ID!), group: groups.map(({ ID }) => ID!) })
}

/** Returns the initial value of a field that the server describes. */
export function firstValue(field: GenericField): unknown {
  const storedValue = isEmpty(field.value) ? field.defaultValue : field.value
  switch (field.type) {
    case 'bool':
      return hasValue(storedValue)
    case 'user_group':
      return typeof storedValue === 'string' ? parseRecipients(storedValue) : (storedValue ?? [])
    case 'tree':
      return typeof storedValue === 'string' ? parseTreeItems(field, storedValue) : (storedValue ?? [])
    case 'number':
    case 'time':
      return isEmpty(storedValue) ? null : Number(storedValue)
    case 'string':
    case 'text':
      return storedValue ?? ''
    default:
      return storedValue ?? null
  }
}

export const firstValues = (fields: GenericField[]): AnyValues =>
  Object.fromEntries(fields.map(field => [field.name, firstValue(field)]))

/** Converts a form value to the format of requests. */
function sentValue(field: GenericField, value: unknown): unknown {
  switch (field.type) {
    case 'user_group':
      return (value as TagInputItem[]).map(({ type, ID }) => ({ type, ID }))
    case 'tree':
      return sentTreeItems(field, value as TagInputItem[])
    default:
      return value
  }
}

/** Returns the selected nodes, and then all free texts as one. */
function sentTreeItems(field: GenericField, items: TagInputItem[]): object[] {
  const nodes = items.filter(({ type }) => type !== 'tag')
  const sentNodes = nodes.map(({ ID }) => ({ treeID: treeOf(field).find(ID!)?.treeID, ID }))
  const freeTexts = items.filter(({ type }) => type === 'tag').map(({ name }) => name)
  return freeTexts.length ? [...sentNodes, { freetext: freeTexts.join(' ') }] : sentNodes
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
  const values: AnyValues = {}
  for (const otherField of fields) {
    const { name } = otherField
    const definedValues = path.map(node => (node.additionalFields as AnyValues | undefined)?.[name])
    const value = definedValues.findLast(definedValue => !isEmpty(definedValue))
    if (value !== undefined) values[name] = firstValue({ ...otherField, value })
  }
  return values
}
