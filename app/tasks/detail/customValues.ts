import type { CustomField, CustomFieldValue } from '@api/tasks/customFields.ts'
import { loadCustomFields } from '../types/dataTypes.ts'
import { fieldText } from '../types/fieldText.ts'

/** Returns the custom fields that have a value, in their defined order. */
export const customValues = (fields: CustomField[], values: CustomFieldValue[]) =>
  loadCustomFields(fields, values).flatMap(field => {
    const text = fieldText(field, field.value)
    return text ? [{ name: field.label, text, isMarkup: field.type === 'text' }] : []
  })
