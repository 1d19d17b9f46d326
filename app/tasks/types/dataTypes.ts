import { sameId } from '@/core/text.ts'
import { getDateFromText, getDateText, toSeconds } from '@/core/time/dateTexts.ts'
import type { Id } from '@api/common.ts'
import type { CustomField, CustomFieldValue } from '@api/tasks/customFields.ts'
import type { GenericField, GenericFieldMeta } from '@api/fields.ts'

/** A custom field in the format that forms use for their inputs. */
export interface CustomFieldInput extends GenericField {
  linkID: Id
  linkType: CustomField['fieldType']
}

const noValue = {
  numberValue: null,
  stringValue: null,
  textValue: null,
  dateValue: null,
  datetimeValue: null,
  booleanValue: null,
}

/** Column in which values of each type are stored. */
const columns = {
  string: 'stringValue',
  text: 'textValue',
  number: 'numberValue',
  bool: 'booleanValue',
  date: 'dateValue',
  datetime: 'datetimeValue',
  select: 'stringValue',
  radio: 'stringValue',
} as const satisfies Record<CustomField['fieldType'], keyof CustomFieldValue>

type FieldType = CustomField['fieldType']
export const hasSameColumn = (a: FieldType, b: FieldType) => columns[a] === columns[b]

/**
 * Returns the options of a field, including the current value of an entry, even if that option was renamed or removed
 * since.
 */
function optionsWith(value: unknown, options: NonNullable<GenericFieldMeta['options']>) {
  const isMissing = value !== '' && !options.some(option => option.value === value)
  return isMissing ? [...options, { value: String(value), label: String(value) }] : options
}

/** Converts the settings of a field to the format of other forms. `value` is the current value of an entry. */
function metaOf({ fieldType, meta = {} }: CustomField, value: unknown): GenericFieldMeta | undefined {
  const { min, max, steps, options = [], verticalOrient, hideDate, hideTime } = meta
  switch (fieldType) {
    case 'number':
      return { min, max, step: steps }
    case 'date':
      return { hideTime: true }
    case 'datetime':
      return { hideDate, hideTime }
    case 'select':
      return { options: optionsWith(value, options) }
    case 'radio':
      return { options: optionsWith(value, options), verticalOrient }
    default:
      return undefined
  }
}

function readValue(type: CustomField['fieldType'], stored?: CustomFieldValue): unknown {
  const value = stored?.[columns[type]] ?? ''
  if (value === '') return ''
  if (type === 'bool') return Number(value) === 1
  if (type !== 'date') return value
  const day = getDateFromText(String(value))
  return day ? toSeconds(day) : ''
}

/** Returns the custom fields with the values of an entry. For a new entry they are empty. */
export const loadCustomFields = (fields: CustomField[], values: CustomFieldValue[] = []): CustomFieldInput[] =>
  fields.map(field => {
    const { ID, name, fieldType, isRequired, required = isRequired === 'Y' } = field
    const storedValue = values.find(({ customFieldID }) => sameId(customFieldID, ID))
    const value = readValue(fieldType, storedValue)
    const hasDate = fieldType === 'date' || fieldType === 'datetime'
    return {
      name: `cf_${ID}`,
      type: hasDate ? 'time' : fieldType,
      label: name,
      optional: !required,
      meta: metaOf(field, value),
      linkID: ID,
      linkType: fieldType,
      value,
    }
  })

/** Returns the value of a field as it is stored. */
function writeValue({ linkType, value }: CustomFieldInput) {
  if (value === null || value === undefined || value === '') {
    const isStoredAsText = columns[linkType] === 'stringValue' || linkType === 'text' || linkType === 'date'
    return isStoredAsText ? '' : null
  }
  if (linkType === 'bool') return value ? 1 : 0
  if (linkType === 'date') return getDateText(new Date(Number(value) * 1000), '', 'YYYY-MM-DD')
  return value
}

/** Converts the fields to values that entries store. */
export function formulateCustomFieldsValues(fields: CustomFieldInput[]): CustomFieldValue[] | null {
  if (!fields.length) return null
  return fields.map(field => ({
    customFieldID: field.linkID,
    ...noValue,
    [columns[field.linkType]]: writeValue(field),
  }))
}
