import type { CustomField, CustomFieldValue } from '@api/tasks/customFields.ts'
import { loadCustomFields } from '../types/dataTypes.ts'
import { fieldText } from '../types/fieldText.ts'

/** Returns the custom fields that have a value, in their defined order. */
export function customValues(fields: CustomField[], values: CustomFieldValue[]) {
  const rows = loadCustomFields(fields, values).map(field => ({
    name: field.label,
    text: fieldText(field, field.value),
    isMarkup: field.type === 'text',
  }))
  return rows.filter(({ text }) => text)
}
