import type { TagInputItem } from '@/core/people/recipients.ts'
import { getDateText, getDateTimeText, getTimeText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import type { GenericField } from '@api/fields.ts'

/**
 * Formats the value of a field; an empty one returns an empty text. The result may contain HTML if the type is `text`.
 */
export function fieldText({ type, meta = {} }: GenericField, value: unknown): string {
  if (Array.isArray(value)) return lang.list((value as TagInputItem[]).map(({ name }) => name))
  if (value === null || value === undefined || value === '') return ''
  switch (type) {
    case 'bool':
      return value ? lang.t('Yes', 'tasks') : lang.t('No', 'tasks')
    case 'number':
      return lang.number(Number(value))
    case 'time': {
      const date = new Date(Number(value) * 1000)
      if (meta.hideDate) return getTimeText(date)
      return meta.hideTime ? getDateText(date) : getDateTimeText(date)
    }
    default:
      return meta.options?.find(option => option.value === value)?.label ?? String(value)
  }
}
