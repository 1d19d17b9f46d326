/*
 * Turns the fields that a tool asks for into form fields, and the form's values back into what is
 * sent. Values change shape on the way: a yes/no answer is the text 'true' or 'false' in the form
 * and a boolean when sent, while people and tree inputs hold lists of items. So the functions that
 * draw, prefill and send a field must agree on the shape for its type.
 */
import type { TagInputItem } from '@/core/recipients.ts'
import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { isEmpty, type FormField } from '@/ui/inputs/formFields.ts'
import type { Id } from '@api/common.ts'
import type { GenericField } from '@api/fields.ts'
import type { ActionFieldValue } from '@api/tasks.ts'
import { tmToolType } from '@/core/tmToolType.ts'

const treeOf = ({ meta }: GenericField) => tmToolType.getSpecialApiForKey(String(meta?.key ?? ''))

/** A field that a tool asks for, as forms draw it; nothing for those that only travel along. */
export function formFieldOf(field: GenericField, quorlID: Id): FormField | false {
  const { name, type, meta = {} } = field
  const common = { name, label: field.label ?? name, required: !field.optional }
  switch (type) {
    case 'hidden':
    case 'post':
      return false
    case 'bool': {
      // As words, since "no" is an answer and not an empty field.
      const options = [
        { value: 'true', label: lang.t('Yes', 'tasks') },
        { value: 'false', label: lang.t('No', 'tasks') },
      ]
      return { ...common, type: 'radio', options }
    }
    case 'number':
      return { ...common, type: 'number', min: meta.min, max: meta.max, step: meta.step, slider: !meta.hideSlider }
    case 'time':
      // If both hideTime and hideDate are set, hideTime wins and the field asks for a date.
      return { ...common, type: meta.hideTime ? 'date' : meta.hideDate ? 'time' : 'datetime' }
    case 'select':
      return { ...common, type: 'choice', options: meta.options ?? [] }
    case 'radio':
      return { ...common, type: 'radio', options: meta.options ?? [] }
    case 'user_group':
      return {
        ...common,
        type: 'people',
        quorlID: meta.quorlID ?? quorlID,
        headline: meta.headline,
        max: meta.maxSelect,
        users: meta.selectUsers,
        groups: meta.selectGroups,
        includeInactive: meta.inactiveUsers,
        restrictUsers: meta.restrictUsers,
        restrictGroups: meta.restrictGroups,
      }
    case 'tree':
      return { ...common, type: 'tree', tree: treeOf(field), quorlID, freetext: hasValue(meta.freetext) }
    case 'text':
      return { ...common, type: 'longText' }
    default:
      return { ...common, type: 'text' }
  }
}

/** What stands in a field when nobody has touched it. */
export function firstValue({ type, value, defaultValue }: GenericField): unknown {
  // A given false, 0 or empty text is kept, since only null and undefined fall back to the
  // default.
  const given = value ?? defaultValue
  // The text has to match a radio option. Undefined stays undefined, because 'false' would already
  // answer the question.
  return type === 'bool' && given !== undefined ? String(hasValue(given)) : given
}

function sentValue(field: GenericField, value: unknown) {
  if (field.type === 'bool') return value === 'true'
  if (field.type !== 'user_group' && field.type !== 'tree') return value
  // The cast needs a list, so sentFields drops empty fields before it converts the others.
  const items = value as TagInputItem[]
  if (field.type === 'user_group') return items.map(({ type, ID }) => ({ type, ID }))
  const words = items.filter(({ type }) => type === 'tag').map(({ name }) => name)
  // Nodes come first, then all typed words as one entry: node 5 with the words "behind" and
  // "mirror" gives an entry with ID 5 and one with the freetext "behind mirror".
  return [
    ...items.flatMap(({ type, ID }) => (type === 'tag' ? [] : [{ treeID: treeOf(field).find(ID!)?.treeID, ID }])),
    ...(words.length ? [{ freetext: words.join(' ') }] : []),
  ]
}

/**
 * Hidden fields travel even without a value, as nobody can fill them in. Any number counts as an
 * answer, including 0.
 */
const isGiven = ({ type }: GenericField, value: unknown) =>
  type === 'hidden' || typeof value === 'number' || !isEmpty(value)

/** The filled fields as they travel; those that were left empty don't. */
export const sentFields = (fields: GenericField[], values: Record<string, unknown>): ActionFieldValue[] =>
  fields
    .filter(field => isGiven(field, values[field.name]))
    .map(field => ({ name: field.name, meta: field.meta, value: sentValue(field, values[field.name]) }))

/** What a chosen node sets other fields to: each node on the way may say it, and the deepest holds. */
export function treeDefaults(field: GenericField, item: TagInputItem, fields: GenericField[]): Record<string, unknown> {
  const path = (item.ID && treeOf(field).getPath(item.ID)) || []
  const said = path.flatMap(node => Object.entries((node.additionalFields as Record<string, unknown>) ?? {}))
  const typeOf = (name: string) => fields.find(one => one.name === name)?.type
  // For a repeated name the last entry wins, so the path has to run from the root down. Empty
  // values are dropped first, so that a deeper node without a value doesn't erase one from above.
  // Names without a field in this form are ignored.
  return Object.fromEntries(
    said
      .filter(([name, value]) => typeOf(name) && !isEmpty(value))
      .map(([name, value]) => [name, typeOf(name) === 'number' ? Number(value) : value]),
  )
}
