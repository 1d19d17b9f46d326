/*
 * Checks which data type a repair's extra fields come from, and when their default values apply.
 */
import type { GenericField } from '@api/fields.ts'
import type { CategoryTreeNode } from '@api/org/trees.ts'
import type { TaskEvent } from '@api/tasks/tasks.ts'
import { expect, test } from 'vitest'
import { dataTypeOf, extraValuesIn } from './extraFields.ts'

const lift = { ID: 2, dataTypeID: 7 } as unknown as CategoryTreeNode
const taps = { ID: 3 } as unknown as CategoryTreeNode
/**
 * The repair's own data type is always 8, so a result of 8 means that the previous one was kept.
 */
const repair = (categoryID: number) => ({ categoryID, dataTypeID: 8 }) as TaskEvent

test.each([
  ['a new repair with a data type', lift, undefined, 7],
  ['a new repair without one', taps, undefined, undefined],
  ['a repair whose category has another data type now', lift, repair(2), 7],
  ['a repair whose category has lost its data type', taps, repair(3), 8],
  ['a repair that was moved to a category without one', taps, repair(2), undefined],
])('%s: the category decides, or else the previous data type', (_, category, event, expected) => {
  // With `taps`, which has no type, a repair already in category 3 keeps 8, while one coming from
  // category 2 gets none.
  expect(dataTypeOf([category], category.ID, event)).toBe(expected)
})

test('default values only fill new entries, not the fields that a user has emptied in an existing one', () => {
  const fields: GenericField[] = [{ name: 'state', type: 'select', defaultValue: 'worn' }]
  expect(extraValuesIn(fields)).toEqual({ 'extra state': 'worn' })
  expect(extraValuesIn(fields, { additionalFields: {} } as TaskEvent)).toEqual({ 'extra state': null })
})
