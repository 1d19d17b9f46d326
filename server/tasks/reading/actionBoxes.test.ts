import { expect, test } from 'vitest'
import { ann, ben, openTaskHotel } from '../fixture.ts'

test('a category that was selected for an action names its tree, and hidden fields are left out', async () => {
  const { app, act, create, detail } = await openTaskHotel()
  const fields = [
    { name: 'shelf', type: 'tree', label: 'Shelf', meta: { key: 'shelves' } },
    { name: 'source', type: 'hidden', value: 'desk' },
  ]
  const tool = { key: 'found', productName: 'found', accessedType: 'found', v2_tasks_type: 'FOUND', name: 'Found' }
  app.db.run(
    "UPDATE quorls SET tmTools = ?, products = json_insert(products, '$[#]', 'found') WHERE ID = 1",
    JSON.stringify([{ ...tool, actionFields: { do: fields } }]),
  )
  const ring = await create('Ring', { editOptions: { type: 'FOUND' } })
  const additionalFields = [
    { name: 'shelf', value: [{ ID: 5 }] },
    { name: 'source', value: 'desk' },
  ]
  await act(ben, ring, 'do', { additionalFields })
  const { boxes } = await detail(ann, ring)
  expect(boxes).toMatchObject([{ values: [{ label: 'Shelf', type: 'tree', key: 'shelves', value: '[{"ID":5}]' }] }])
})
