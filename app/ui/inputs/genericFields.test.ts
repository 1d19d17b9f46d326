import { buildDirectory, quorls } from '@/core/quorls.ts'
import type { GenericField, GenericFieldMeta } from '@api/fields.ts'
import { expect, test } from 'vitest'
import { firstValue, formFieldOf, sentFields } from './genericFields.ts'

quorls.set(
  buildDirectory({
    quorls: [{ ID: 1, name: 'Seaview', products: [] }],
    users: { 5: { ID: 5, name: 'Ann' }, 6: { ID: 6, name: 'Ben' } },
    groups: { 7: { ID: 7, name: 'Kitchen', quorlID: 1, isPublic: 1 } },
    quorl2user: { 1: [5, 6].map(userID => ({ userID, isActivated: '1', managedBy: '', states: '' })) },
    group2user: {},
  }),
)
const people = '[{"type":"user","ID":5},{"type":"group","ID":7},{"type":"user","ID":99}]'

test.each<[field: Partial<GenericField>, first: unknown]>([
  [{ type: 'bool', defaultValue: true }, true],
  [{ type: 'bool', value: false, defaultValue: true }, false],
  [{ type: 'bool' }, false],
  [{ type: 'number', value: '', defaultValue: '3' }, 3],
  [{ type: 'number' }, null],
  [{ type: 'string' }, ''],
  [
    { type: 'tree', value: '[{"freetext":"behind the lift"}]' },
    [expect.objectContaining({ type: 'tag', name: 'behind the lift' })],
  ],
  [{ type: 'tree', value: 'no list' }, []],
  [
    { type: 'user_group', value: people },
    [
      { type: 'group', ID: 7, name: 'Kitchen' },
      { type: 'user', ID: 5, name: 'Ann' },
    ],
  ],
])('%j begins with %j', (field, first) => {
  expect(firstValue({ name: 'field', type: 'string', ...field })).toEqual(first)
})

test.each<[meta: object, drawn: object]>([
  [
    { min: '1,5', max: 10 },
    { min: 1.5, max: 10, slider: true },
  ],
  [{ min: 0, max: 0 }, { slider: true }],
  [{ min: 0, max: 9, hideSlider: true }, { slider: false }],
  [{ max: 9 }, { min: undefined, slider: false }],
])('a number with %j is drawn with %j', (meta, drawn) => {
  expect(formFieldOf({ name: 'count', type: 'number', meta: meta as GenericFieldMeta })).toMatchObject(drawn)
})

test('sends what was filled in, people by their ids', () => {
  const fields: GenericField[] = [
    { name: 'note', type: 'string' },
    { name: 'who', type: 'user_group', meta: { selectUsers: true } },
    { name: 'done', type: 'bool' },
    { name: 'count', type: 'number' },
    { name: 'origin', type: 'hidden' },
  ]
  const who = [{ type: 'user', ID: 5, name: 'Ann' }]
  expect(sentFields(fields, { note: ' ', who, done: false, count: 0, origin: null })).toEqual([
    { name: 'who', value: [{ type: 'user', ID: 5 }], meta: { selectUsers: true } },
    { name: 'done', value: false },
    { name: 'count', value: 0 },
    { name: 'origin', value: null },
  ])
})
