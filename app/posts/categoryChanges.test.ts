import { expect, test } from 'vitest'
import { categoryChanges, hasDuplicates, type CategoryRow } from './categoryChanges.ts'

const stored = ['Fun', 'Money'].map((name, at) => ({ ID: at + 1, quorlID: 7, name, children: [] }))
const [fun, money] = stored.map(({ ID, name }): CategoryRow => ({ ID, name }))

test.each<[what: string, rows: CategoryRow[], edited: string[], deleted: string[], added: string[]]>([
  ['nothing', [fun!, money!], [], [], []],
  ['a new name', [{ ID: '1', name: ' Joy ' }, money!], ['Joy'], [], []],
  ['a removed category, and one without a name', [{ ID: 1, name: ' ' }], [], ['Fun', 'Money'], []],
  ['new categories, one of them empty', [fun!, money!, { name: 'Air' }, { name: '' }], [], [], ['Air']],
])('sends the changes for: %s', (_what, rows, edited, deleted, added) => {
  expect(hasDuplicates(rows)).toBe(false)
  const { editedCategories, deletedCategories, newCategories } = categoryChanges(7, stored, rows, () => false)
  expect(editedCategories.map(({ newName }) => newName)).toEqual(edited)
  expect(deletedCategories.map(({ name }) => name)).toEqual(deleted)
  expect(newCategories).toEqual(added.map(name => ({ quorlID: 7, name })))
})

test('a renamed category that a colleague has deleted is created again', () => {
  const rows = [{ ID: 1, name: 'Joy' }]
  expect(categoryChanges(7, stored, rows, () => true)).toEqual({
    editedCategories: [],
    deletedCategories: [],
    newCategories: [{ quorlID: 7, name: 'Joy' }],
  })
})
