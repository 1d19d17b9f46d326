import { getDateText } from '@/core/time/dateTexts.ts'
import { firstValues, formFieldOf } from '@/ui/forms/genericFields.ts'
import type { CustomField, CustomFieldValue } from '@api/tasks/customFields.ts'
import { expect, test } from 'vitest'
import { formulateCustomFieldsValues, loadCustomFields } from './dataTypes.ts'

const none = {
  numberValue: null,
  stringValue: null,
  textValue: null,
  dateValue: null,
  datetimeValue: null,
  booleanValue: null,
}
const options = [{ value: 'up', label: 'Goes up' }]

test.each<[field: Partial<CustomField>, stored: Partial<CustomFieldValue>, expected: object]>([
  [{ fieldType: 'string' }, { stringValue: 'A 7' }, { type: 'string', value: 'A 7' }],
  [{ fieldType: 'text' }, { textValue: '<p>Old</p>' }, { type: 'text', value: '<p>Old</p>' }],
  [{ fieldType: 'text' }, { textValue: '' }, { value: '' }],
  [
    { fieldType: 'number', meta: { min: 0, max: 9, steps: 3 } },
    { numberValue: 0 },
    { type: 'number', value: 0, meta: { min: 0, max: 9, step: 3 } },
  ],
  [{ fieldType: 'bool' }, { booleanValue: 1 }, { type: 'bool', value: true }],
  [{ fieldType: 'bool' }, { booleanValue: 0 }, { value: false }],
  [{ fieldType: 'bool' }, {}, { value: '' }],
  [{ fieldType: 'date' }, { dateValue: '1961-03-09' }, { type: 'time', meta: { hideTime: true } }],
  [{ fieldType: 'datetime', meta: { hideDate: true } }, { datetimeValue: 1_800_000_000 }, { value: 1_800_000_000 }],
  [{ fieldType: 'select', meta: { options } }, { stringValue: 'up' }, { type: 'select', meta: { options } }],
  [{ fieldType: 'radio', meta: { options } }, { stringValue: 'up' }, { type: 'radio', value: 'up' }],
  // The option was renamed after the value had been stored.
  [
    { fieldType: 'select', meta: { options } },
    { stringValue: 'high' },
    { meta: { options: [...options, { value: 'high', label: 'high' }] } },
  ],
])('loads %j with %j, and saves it unchanged', (field, stored, expected) => {
  const value = { customFieldID: 5, ...none, ...stored }
  const [input] = loadCustomFields([{ ID: '5', name: 'Lift', fieldType: 'string', ...field }], [value])
  expect(input).toMatchObject({ name: 'cf_5', label: 'Lift', linkID: '5', linkType: field.fieldType, ...expected })
  expect(formulateCustomFieldsValues([input!])).toEqual([{ ...value, customFieldID: '5' }])
})

test('a new entry begins with empty fields, and an invalid date counts as empty', () => {
  const day: CustomField = { ID: 1, name: 'Since', fieldType: 'date', isRequired: 'Y' }
  const [unread] = loadCustomFields([day], [{ customFieldID: 1, dateValue: '0000-00-00' }])
  expect(unread).toMatchObject({ value: '', optional: false })
  expect(loadCustomFields([{ ...day, required: false }])).toMatchObject([{ value: '', optional: true }])
  expect(formulateCustomFieldsValues([unread!])).toEqual([{ customFieldID: 1, ...none, dateValue: '' }])
  expect(formulateCustomFieldsValues([])).toBeNull()

  const [known] = loadCustomFields([day], [{ customFieldID: 1, dateValue: '2026-12-24' }])
  expect(formFieldOf(known!)).toMatchObject({ type: 'date', required: true })
  expect(getDateText(firstValues([known!]).cf_1, '', 'DD.MM.YYYY HH')).toBe('24.12.2026 00')
})
