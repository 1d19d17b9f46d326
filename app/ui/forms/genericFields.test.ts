import { buildDirectory, quorls } from '@/core/org/quorls.ts'
import { freeTag } from '@/core/people/recipients.ts'
import { tmToolType } from '@/core/org/tmToolType.ts'
import { createTree } from '@/core/org/trees.ts'
import type { GenericField, GenericFieldMeta } from '@api/fields.ts'
import { expect, test, vi } from 'vitest'
import { firstValue, formFieldOf, sentFields, treeDefaults } from './genericFields.ts'

quorls.set(
  buildDirectory({
    quorls: [{ ID: 1, name: 'Seaview', products: [] }],
    users: { 5: { ID: 5, name: 'Ann' }, 6: { ID: 6, name: 'Ben' } },
    groups: { 7: { ID: 7, name: 'Kitchen', quorlID: 1, isPublic: 1 } },
    quorl2user: { 1: [5, 6].map(userID => ({ userID, isActivated: '1', managedBy: '', states: '' })) },
    group2user: {},
  }),
)
const pump = { ID: 3, treeID: 9, name: 'Pump', additionalFields: { cost: '', who: '[{"type":"user","ID":6}]' } }
const cellar = { ID: 2, name: 'Cellar', additionalFields: { cost: '20', who: 'nobody', gone: 1 }, children: [pump] }
const tree = createTree(() => ({ 1: { ID: 1, name: 'Seaview', children: [cellar] } }))
vi.spyOn(tmToolType, 'getSpecialApiForKey').mockReturnValue(tree)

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
  [{ type: 'tree', value: '[{"ID":3}]' }, [tree.getSearchInputValue(3)]],
  [{ type: 'tree', value: '[{"ID":4}]' }, [expect.objectContaining({ type: 'category', ID: 4 })]],
  [
    { type: 'user_group', value: people },
    [
      { type: 'group', ID: 7, name: 'Kitchen' },
      { type: 'user', ID: 5, name: 'Ann' },
      { type: 'user', ID: 99, name: 'Unknown' },
    ],
  ],
])('the initial value of %j is %j', (field, first) => {
  expect(firstValue({ name: 'field', type: 'string', ...field })).toEqual(first)
})

test.each(['select', 'radio'])('an optional field of type %s can be emptied again, a required one can’t', type => {
  const options = [{ value: 'b', label: 'Valve' }]
  const field = { name: 'part', type, meta: { options } } as GenericField
  expect(formFieldOf({ ...field, optional: true })).toMatchObject({ options: [{ value: null }, ...options] })
  expect(formFieldOf(field)).toMatchObject({ options })
})

test.each<[meta: object, drawn: object]>([
  [
    { min: '1,5', max: 10 },
    { min: 1.5, max: 10, slider: true },
  ],
  [{ min: 0, max: 0 }, { slider: true }],
  [{ min: 0, max: 9, hideSlider: true }, { slider: false }],
  [{ max: 9 }, { min: undefined, slider: false }],
])('a number field with %j becomes an input with %j', (meta, drawn) => {
  expect(formFieldOf({ name: 'count', type: 'number', meta: meta as GenericFieldMeta })).toMatchObject(drawn)
})

test('sends only fields that were filled in, and users by their IDs', () => {
  const fields: GenericField[] = [
    { name: 'note', type: 'string' },
    { name: 'who', type: 'user_group', meta: { selectUsers: true } },
    { name: 'done', type: 'bool' },
    { name: 'count', type: 'number' },
    { name: 'where', type: 'tree' },
    { name: 'origin', type: 'hidden' },
  ]
  const who = [{ type: 'user', ID: 5, name: 'Ann' }]
  const where = [freeTag('behind'), tree.getSearchInputValue(3), freeTag('the lift')]
  expect(sentFields(fields, { note: ' ', who, done: false, count: 0, where, origin: null })).toEqual([
    { name: 'who', value: [{ type: 'user', ID: 5 }], meta: { selectUsers: true } },
    { name: 'done', value: false },
    { name: 'count', value: 0 },
    { name: 'where', value: [{ treeID: 9, ID: 3 }, { freetext: 'behind the lift' }] },
    { name: 'origin', value: null },
  ])
})

test('a selected node sets other fields; the deepest node with a value wins', () => {
  const where: GenericField = { name: 'where', type: 'tree' }
  const fields: GenericField[] = [where, { name: 'cost', type: 'number' }, { name: 'who', type: 'user_group' }]
  expect(treeDefaults(where, tree.getSearchInputValue(3)!, fields)).toEqual({
    cost: 20,
    who: [{ type: 'user', ID: 6, name: 'Ben' }],
  })
})
