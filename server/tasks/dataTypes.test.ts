import { expect, test } from 'vitest'
import { addNode } from '../core/org/trees.ts'
import { ann, ben, cem, openTaskHotel } from './fixture.ts'

const number = { name: 'Service number', fieldType: 'string', isRequired: 'Y', quorlID: 1 }
const company = {
  name: 'Company',
  fieldType: 'select',
  isRequired: 'N',
  quorlID: 1,
  meta: { options: ['Up', 'Down'].map(value => ({ value, label: value })) },
}

test.each([
  ['repairTypes', 'repair'],
  ['assetManagement', 'asset'],
])('administrators manage custom fields and data types: %s', async (base, module) => {
  const { call, app } = await openTaskHotel()
  const read = async (userID: number = ann) => ({
    fields: (await call(userID, 'customField/listCustomFields', { module })).listCustomFields,
    types: (await call(userID, 'customField/listDataTypes', { module })).listDataTypes,
  })
  expect((await call(ben, `${base}/createCustomField`, number)).success).toBe(false)
  for (const field of [number, company])
    expect(await call(ann, `${base}/createCustomField`, field)).toEqual({ success: true })
  const [first, second] = (await read()).fields
  expect([first, second]).toMatchObject([
    { name: 'Company', meta: company.meta },
    { name: 'Service number', isRequired: 'Y' },
  ])

  const fieldsInOrder = [second.ID, first.ID, second.ID, 999].map(customFieldID => ({ customFieldID }))
  const lift = { dataTypeID: '', name: 'Lift', quorlID: 1, customFieldsList: fieldsInOrder }
  expect((await call(ben, `${base}/saveDataType`, lift)).success).toBe(false)
  expect(await call(ann, `${base}/saveDataType`, lift)).toEqual({ success: true })
  const [type] = (await read(ben)).types
  expect(type.customFields.map((field: { name: string }) => field.name)).toEqual(['Service number', 'Company'])
  expect(await read(cem)).toEqual({ fields: [], types: [] })

  // Repair types store the name of their data type, too, so it has to be renamed there.
  const fields = { dataTypeID: type.ID, dataTypeName: 'Lift' }
  const node = addNode(app.db, { tree: 'repairTypes', quorlID: 1, parentID: null, name: 'Lift', fields, createTime: 1 })
  const ofNode = () =>
    JSON.parse(app.db.get<{ fields: string }>('SELECT fields FROM treeNodes WHERE ID = ?', node)!.fields)
  const renamed = { ...lift, dataTypeID: type.ID, name: 'Lifts', customFieldsList: null }
  expect(await call(ann, `${base}/saveDataType`, renamed)).toEqual({ success: true })
  expect((await read()).types).toEqual([{ ID: type.ID, quorlID: 1, name: 'Lifts', customFields: [] }])
  expect(ofNode()).toEqual({ ...fields, dataTypeName: 'Lifts' })

  expect(await call(ann, `${base}/editCustomField/${first.ID}`, { ...company, name: 'Firm' })).toEqual({
    success: true,
  })
  expect((await read()).fields[0].name).toBe('Firm')
  expect((await call(ben, `${base}/deleteCustomField/${first.ID}`, {})).success).toBe(false)
  for (const path of [`deleteCustomField/${first.ID}`, `deleteDataType/${type.ID}`]) {
    expect(await call(ann, `${base}/${path}`, {})).toEqual({ success: true })
    expect((await call(ann, `${base}/${path}`, {})).error).toBe('This no longer exists.')
  }
  expect(ofNode()).toEqual({})
})

test('a form that was opened before a custom field was added does not clear its value', async () => {
  const { call, edit, create, detail, app } = await openTaskHotel()
  app.db.run("INSERT INTO dataTypes (ID, quorlID, module, name) VALUES (1, 1, 'repair', 'Lamp')")
  for (const name of ['Watt', 'Socket'])
    app.db.insert('customFields', { quorlID: 1, module: 'repair', name, fieldType: 'string' })
  const { taskID } = await create('Dark', { editOptions: { type: 'REPAIR' } })
  const save = (...values: [number, string][]) => {
    const customFieldsValues = values.map(([customFieldID, stringValue]) => ({ customFieldID, stringValue }))
    return edit(ann, 'Dark', { editOptions: { taskID, type: 'REPAIR' }, dataTypeID: 1, customFieldsValues })
  }
  await save([1, '40'], [2, 'E27'])
  await save([1, ''])
  const { customFieldPoolID: poolID } = await detail(ann, { taskID, dayID: 0 })
  const { customFieldValuesList } = await call(ann, 'customField/listCustomFieldValues', { poolID })
  expect(customFieldValuesList).toMatchObject([{ stringValue: '' }, { stringValue: 'E27' }])
  const { listCustomFields } = await call(ann, 'customField/listCustomFields', { module: 'repair' })
  expect(listCustomFields).toMatchObject([
    { name: 'Socket', useCount: 1 },
    { name: 'Watt', useCount: 0 },
  ])
})
