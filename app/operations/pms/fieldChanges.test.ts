import type { PmsFieldItem } from '@api/operations/works/pmsFields.ts'
import { expect, test } from 'vitest'
import { changesOf, formValuesOf } from './fieldChanges.ts'

const value = (ID: number, objID: string | null) => ({
  ID,
  externalObjID: `V${ID}`,
  customerID: 1,
  syncStatus: '' as const,
  objID,
})
const item: PmsFieldItem = {
  ID: 1,
  externalObjID: 'Wish',
  objType: 'qvLabelField',
  objID: null,
  syncStatus: '',
  labels: [value(2, '7'), value(3, '7'), value(4, null)],
}

test('saving a field keeps the labels of its values, unless the user selected others', () => {
  const choice = formValuesOf(item)
  expect(changesOf(item, choice)).toMatchObject([
    { ID: 1, pmsField: { meta: { activateFilter: false, textFilter: [] } } },
  ])
  const values = { ...choice.values, 3: { isImported: true, labelID: 0 } }
  expect(changesOf(item, { ...choice, values }).slice(1)).toMatchObject([{ ID: 3, pmsField: { objID: null } }])
  // A field that is imported as a note has no labels, but the previous ones stay stored.
  expect(changesOf(item, { ...choice, objType: 'qvNote' }).slice(1)).toMatchObject([
    { ID: 2, pmsField: { syncStatus: 'noImport', objID: '7' } },
    { ID: 3, pmsField: { syncStatus: 'noImport', objID: '7' } },
    { ID: 4, pmsField: { syncStatus: 'noImport', objID: null } },
  ])
})
