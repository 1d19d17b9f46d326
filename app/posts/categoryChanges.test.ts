import { expect, test } from 'vitest'
import { categoryChanges, hasTwins, type CategoryRow } from './categoryChanges.ts'

const stored = ['Fun', 'Money'].map((name, at) => ({ ID: at + 1, quorlID: 7, name, children: [] }))
const [fun, money] = stored.map(({ ID, name }): CategoryRow => ({ ID, name }))

test.each<[what: string, rows: CategoryRow[], edited: string[], deleted: string[], added: string[]]>([
  ['nothing', [fun!, money!], [], [], []],
  ['a new name', [{ ID: '1', name: ' Joy ' }, money!], ['Joy'], [], []],
  ['one that was taken away, and one without a name', [{ ID: 1, name: ' ' }], [], ['Fun', 'Money'], []],
  ['new ones, of which one was left empty', [fun!, money!, { name: 'Air' }, { name: '' }], [], [], ['Air']],
])('what is sent of %s', (_what, rows, edited, deleted, added) => {
  expect(hasTwins(rows)).toBe(false)
  const { editedCategories, deletedCategories, newCategories } = categoryChanges(7, stored, rows)
  expect(editedCategories.map(({ newName }) => newName)).toEqual(edited)
  expect(deletedCategories.map(({ name }) => name)).toEqual(deleted)
  expect(newCategories).toEqual(added.map(name => ({ quorlID: 7, name })))
})
