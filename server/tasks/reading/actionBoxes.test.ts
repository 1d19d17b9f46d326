import { expect, test } from 'vitest'
import { ann, ben, openTaskHotel } from '../fixture.ts'

test('the fields of an action show the tree of a category, the label of an option and the created entry, but no hidden ones', async () => {
  const { app, act, create, detail } = await openTaskHotel()
  const fields = [
    { name: 'shelf', type: 'tree', label: 'Shelf', meta: { key: 'shelves' } },
    { name: 'state', type: 'select', label: 'State', meta: { options: [{ value: 'b', label: 'Broken' }] } },
    { name: 'repair', type: 'post', label: 'Repair', meta: { type: 'repair' } },
    { name: 'source', type: 'hidden', value: 'desk' },
  ]
  const tool = { key: 'found', productName: 'found', accessedType: 'found', v2_tasks_type: 'FOUND', name: 'Found' }
  app.db.run(
    "UPDATE quorls SET tmTools = ?, products = json_insert(products, '$[#]', 'found') WHERE ID = 1",
    JSON.stringify([{ ...tool, actionFields: { do: fields } }]),
  )
  const ring = await create('Ring', { editOptions: { type: 'FOUND' } })
  const { taskID, dayID } = await create('Glue the ring')
  const additionalFields = [
    { name: 'shelf', value: [{ ID: 5 }] },
    { name: 'state', value: 'b' },
    { name: 'repair', value: { taskID, dayID, type: 'repair' } },
    { name: 'source', value: 'desk' },
  ]
  await act(ben, ring, 'do', { additionalFields })
  const { boxes } = await detail(ann, ring)
  const values = [
    { label: 'Shelf', type: 'tree', key: 'shelves', value: '[{"ID":5}]' },
    { label: 'State', type: 'select', value: 'Broken' },
    { label: 'Repair', type: 'tmEvent', value: { title: 'Glue the ring' } },
  ]
  expect(boxes).toMatchObject([{ values }])
})
