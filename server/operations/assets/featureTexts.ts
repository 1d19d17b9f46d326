import type { CustomField, CustomFieldValue } from '../../../api/tasks/customFields.ts'
import type { Database } from '../../core/data/database.ts'
import type { Formatter } from '../../core/org/formatter.ts'
import type { Texts } from '../../core/texts.ts'
import { plainText } from '../../entries/richText.ts'
import { parseFieldRow, type CustomFieldRow } from '../../tasks/customFieldValues.ts'

/** Formats the value of a custom field for the reader. Empty if it has none. */
function valueText(
  { fieldType, meta = {} }: CustomField,
  value: Omit<CustomFieldValue, 'customFieldID'>,
  { t, locale }: Texts,
  formatter: Formatter,
): string {
  const { numberValue, stringValue, textValue, dateValue, datetimeValue, booleanValue } = value
  switch (fieldType) {
    case 'number':
      return numberValue?.toLocaleString(locale) ?? ''
    case 'bool':
      if (booleanValue === null || booleanValue === undefined) return ''
      return Number(booleanValue) ? t('Yes', 'tasks') : t('No', 'tasks')
    case 'date':
      return dateValue ?? ''
    case 'datetime': {
      // `toLocalDate()` returns the local time as if it were UTC.
      const localTime = formatter.toLocalDate(datetimeValue ?? 0)
      const format: Intl.DateTimeFormatOptions = { timeZone: 'UTC' }
      if (!meta.hideDate) format.dateStyle = 'medium'
      if (!meta.hideTime) format.timeStyle = 'short'
      return localTime?.toLocaleString(locale, format) ?? ''
    }
    case 'text':
      return plainText(textValue ?? '')
    default:
      return meta.options?.find(option => option.value === stringValue)?.label ?? stringValue ?? ''
  }
}

/** Formats the custom fields of these assets, one per line, such as "Power: 9". Returns the texts by pool ID. */
export function featureTexts(
  db: Database,
  assets: { customFieldPoolID: number | null }[],
  texts: Texts,
  formatter: Formatter,
): Map<number, string> {
  const rows = db.all<CustomFieldRow & { poolID: number; value: string }>(
    `SELECT customFields.ID, name, fieldType, isRequired, meta, poolID, value
     FROM customFieldValues JOIN customFields ON customFields.ID = customFieldID
     WHERE poolID IN (SELECT value FROM json_each(?)) ORDER BY poolID, customFieldID`,
    JSON.stringify(assets.flatMap(({ customFieldPoolID }) => customFieldPoolID ?? [])),
  )
  const textByPool = new Map<number, string>()
  for (const { poolID, value, ...row } of rows) {
    const text = valueText(parseFieldRow(row), JSON.parse(value), texts, formatter)
    if (!text) continue
    const line = texts.labelled(row.name, text)
    const previousLines = textByPool.get(poolID)
    textByPool.set(poolID, previousLines ? `${previousLines}\n${line}` : line)
  }
  return textByPool
}
