import { getDateText, getDateTimeText } from '@/core/dateTexts.ts'
import { hasValue, sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { CustomField, CustomFieldValue } from '@api/tasks.ts'

function textOf({ fieldType, meta }: CustomField, value: CustomFieldValue): string {
  const chosen = value.stringValue ?? ''
  switch (fieldType) {
    case 'number':
      return value.numberValue == null ? '' : lang.number(value.numberValue)
    case 'text':
      return value.textValue ?? ''
    case 'date':
      return value.dateValue ? getDateText(new Date(`${value.dateValue}T00:00`)) : ''
    case 'datetime':
      return getDateTimeText(value.datetimeValue)
    case 'bool':
      if (value.booleanValue == null) return ''
      return hasValue(value.booleanValue) ? lang.t('Yes', 'tasks') : lang.t('No', 'tasks')
    case 'select':
    case 'radio':
      return meta?.options?.find(option => option.value === chosen)?.label ?? chosen
    default:
      return chosen
  }
}

/** The filled fields in their order. */
export const customValues = (fields: CustomField[], values: CustomFieldValue[]) =>
  fields.flatMap(field => {
    const value = values.find(one => sameId(one.customFieldID, field.ID))
    const text = value ? textOf(field, value) : ''
    return text ? [{ name: field.name, text }] : []
  })
