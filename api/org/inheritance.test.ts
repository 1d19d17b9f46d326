import { expect, test } from 'vitest'
import { inheritedValue, inheritedRecord } from './inheritance.ts'

/** Creates a path of nodes with these values in one field. undefined stands for a node without the field. */
const path = (field: string, values: unknown[]) => values.map((value, ID) => ({ ID, name: '', [field]: value }))

const nobody = { user: [], group: [] }

test.each<[field: string, values: unknown[], found: unknown]>([
  ['priority', ['low', 'high', undefined], 'high'],
  ['priority', ['low', '', null], 'low'],
  ['priority', [undefined], undefined],
  ['isPublic', [1, '0', ''], '0'],
  ['defaultRecipients', [{ user: [5], group: [] }, nobody, { user: [], groups: [] }], { user: [5], group: [] }],
  ['defaultRecipients', [{ user: [5] }, { user: [], group: [], all: true }], { user: [], group: [], all: true }],
  ['dispatcher', [{ user: [5] }, '[]', []], { user: [5] }],
  ['config', [{ finishType: 2 }, { finishType: 0 }, []], { finishType: 0 }],
  ['notificationConfig', [['createRecipient'], undefined], ['createRecipient']],
  ['notificationConfig', [['createRecipient'], []], []],
  ['configOptions', [['showNameOnChilds'], []], ['showNameOnChilds']],
])('%s with values %j on the path is %j', (field, values, found) => {
  expect(inheritedValue(path(field, values), field)).toEqual(found)
})

test('an object can be inherited from several nodes, property by property', () => {
  const values = [{ text: 'Top', cost: '5', who: '[{"ID":1}]' }, '[]', undefined, { cost: '', text: 'Deep', who: '[]' }]
  expect(inheritedRecord(path('additionalFields', values), 'additionalFields')).toEqual({
    text: 'Deep',
    cost: '5',
    who: '[{"ID":1}]',
  })
})
