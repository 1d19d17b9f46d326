import type { TmToolRecord } from '../../api/org/directory.ts'
import type { TypeSaveRequest } from '../../api/tasks/taskTypes.ts'
import type { CategoryTreeNode } from '../../api/org/trees.ts'
import { expect, test } from 'vitest'
import { addNode, type TreeName } from '../core/org/trees.ts'
import { ann, ben, cem, dora, openTaskHotel } from './fixture.ts'

const nobody = { user: [], groups: [] }
/** A type that inherits all its settings. */
const neutral: Omit<TypeSaveRequest, 'name'> = {
  recipients: nobody,
  observer: nobody,
  dispatcher: nobody,
  priority: null,
  public: null,
  needsEvaluation: null,
  needsResult: null,
  needsAcception: null,
  recipientEdit: null,
  notificationConfig: null,
  escalation: null,
}

/** Creates a hotel with the repair types Lift (with Door and Cabin below it) and Kitchen. */
async function createHotelWithTypes() {
  const hotel = await openTaskHotel()
  const { app, call, get, enter } = hotel
  const plant = (name: string, parentID: number | null, tree: TreeName = 'repairTypes', quorlID = 1) =>
    addNode(app.db, { tree, quorlID, parentID, name, createTime: 1 })
  const root = plant('Seaview', null)
  const lift = plant('Lift', root)
  const nodes = { root, lift, door: plant('Door', lift), cabin: plant('Cabin', lift), kitchen: plant('Kitchen', root) }
  const save = (userID: number, type: Partial<TypeSaveRequest>, path = 'repairTypes/save') =>
    call(userID, path, { ...neutral, name: 'Lift', ...type })

  async function read(path = 'repairTypes/get'): Promise<CategoryTreeNode> {
    return (await get(`/${path}`, enter(ann))).json().types[1]
  }
  /** Returns a tree as text, such as "Lift (Door, Cabin)". */
  const outline = ({ name, children = [] }: CategoryTreeNode): string =>
    children.length ? `${name} (${children.map(outline).join(', ')})` : name
  return { ...hotel, ...nodes, plant, save, read, outline: async () => outline(await read()) }
}

test('a type stores only the settings that it defines itself', async () => {
  const { save, read, lift, root, app } = await createHotelWithTypes()
  app.db.run(`UPDATE treeNodes SET fields = '{"notificationType": "NONE", "type": "own"}' WHERE ID = ?`, lift)
  const settings: Partial<TypeSaveRequest> = {
    typeID: lift,
    parentID: root,
    recipients: { user: [ben, cem], groups: [3] },
    observer: { user: [String(dora)], group: [] },
    priority: 'high',
    public: 'no',
    needsResult: true,
    needsAcception: false,
    needsEvaluation: false,
    recipientEdit: false,
    finishType: 2,
    notificationConfig: [],
    escalation: { escalationType: 'createTime', escalationTime: 30, sendEscalation: true },
  }
  expect(await save(ann, settings)).toMatchObject({ success: true })
  // Cem isn't among the recipients, because only members of this hotel can be.
  expect((await read()).children![0]).toMatchObject({
    name: 'Lift',
    type: 'own',
    defaultRecipients: { user: [ben], group: [3] },
    defaultObservers: { user: [dora], group: [] },
    priority: 'high',
    isPublic: '0',
    config: { needsResult: 1, needsAcception: 0, needsEvaluation: 0, recipientEdit: 0, finishType: 2 },
    notificationType: 'NONE',
    notificationConfig: [],
    escalationTimes: { escalationType: 'createTime', escalationTime: 30 },
  })

  await save(ann, { typeID: lift, parentID: root, name: ' Lifts  and stairs ' })
  const { fields, name } = app.db.get<{ name: string; fields: string }>('SELECT * FROM treeNodes WHERE ID = ?', lift)!
  expect([name, JSON.parse(fields)]).toEqual(['Lifts and stairs', { type: 'own' }])
})

test('types can be moved, but not below themselves or to another quorl', async () => {
  const { save, outline, plant, root, lift, door, kitchen } = await createHotelWithTypes()
  const elsewhere = plant('Park', null, 'repairTypes', 2)
  const otherTree = plant('Seaview', null, 'guestTypes')
  const refused: [Partial<TypeSaveRequest>, string][] = [
    [{ typeID: lift, parentID: door }, 'A type can not be child of itself.'],
    [{ typeID: lift, parentID: lift }, 'A type can not be child of itself.'],
    [{ typeID: lift, parentID: elsewhere }, 'This can’t be moved to another hotel.'],
    [{ typeID: lift, parentID: otherTree }, 'This no longer exists.'],
    [{ typeID: 999, parentID: root }, 'This no longer exists.'],
    [{ parentID: 0 }, 'This no longer exists.'],
    [{ typeID: lift, parentID: root, name: ' ' }, 'Please enter name'],
  ]
  for (const [type, error] of refused) expect(await save(ann, type)).toEqual({ success: false, error })
  expect((await save(ben, { typeID: lift, parentID: root, name: 'Mine' })).success).toBe(false)
  expect(await outline()).toBe('Seaview (Lift (Door, Cabin), Kitchen)')

  await save(ann, { typeID: door, parentID: kitchen, name: 'Door' })
  await save(ann, { parentID: door, name: 'Hinge' })
  // Without a parent, a type stays where it is. The root type can't be moved.
  await save(ann, { typeID: lift, parentID: 0 })
  await save(ann, { typeID: root, parentID: kitchen, name: 'Seaview' })
  expect(await outline()).toBe('Seaview (Lift (Cabin), Kitchen (Door (Hinge)))')
})

test.for([
  [false, 'Seaview (Door, Cabin, Kitchen)', 'Door'],
  [true, 'Seaview (Kitchen)', undefined],
] as const)(
  'deleting a type keeps its entries, with recursive: %s',
  async ([recursive, left, category], { expect }) => {
    const { call, create, detail, outline, root, lift, door, cabin } = await createHotelWithTypes()
    const repair = (categoryID: number) =>
      create('Stuck', { editOptions: { type: 'REPAIR' }, basicData: { categoryID, isPublic: 1 } })
    const entries = [await repair(lift), await repair(door), await repair(cabin)]
    const remove = (userID: number, typeID: number) => call(userID, 'repairTypes/deleteType', { typeID, recursive })

    expect((await remove(ben, lift)).success).toBe(false)
    expect((await remove(ann, root)).success).toBe(false)
    expect(await remove(ann, lift)).toEqual({ success: true })
    expect(await remove(ann, lift)).toEqual({ success: false, error: 'This no longer exists.' })
    expect(await outline()).toBe(left)
    const [ofLift, ofDoor] = await Promise.all(entries.map(entry => detail(ann, entry)))
    expect([ofLift?.catName, ofDoor?.catName]).toEqual([undefined, category])
  },
)

test('entries of a deleted type move to the type above it', async () => {
  const { call, create, detail, save, lift, door, root } = await createHotelWithTypes()
  const changes = { editOptions: { type: 'REPAIR' }, basicData: { categoryID: door, isPublic: 1 } }
  const entry = await create('Stuck', changes)
  expect(entry.catName).toBe('Door')
  await save(ann, { typeID: lift, parentID: root, showNameOnChilds: true })
  expect((await detail(ann, entry)).catName).toBe('Lift > Door')
  await call(ann, 'repairTypes/deleteType', { typeID: door, recursive: false })
  expect((await detail(ann, entry)).categoryID).toBe(lift)
  const later = await call(ann, 'tasks2/repairs.json', { filter: 'all', categoryID: lift })
  expect(later.events).toHaveLength(1)
})

test('deleting a task type updates the templates that use it', async () => {
  const { call, create, detail, plant, save } = await createHotelWithTypes()
  const bar = plant('Bar', plant('Seaview', null, 'taskCategories'), 'taskCategories')
  const typeID = plant('Stock', bar, 'taskCategories')
  expect((await save(ben, { typeID, name: 'Cellar' }, 'taskTypes/save')).success).toBe(false)
  expect(await save(ann, { typeID, name: 'Cellar' }, 'taskTypes/save')).toMatchObject({ success: true })
  const basicData = { categoryID: typeID, isPublic: 1 } as const
  const template = await create('Count it', { editOptions: { type: 'TASK_TEMPLATE' }, basicData })
  expect(await call(ann, 'taskTypes/deleteType', { typeID })).toEqual({ success: true })
  expect((await detail(ann, template)).categoryID).toBe(bar)
})

test('types of a tool set default values for its fields', async () => {
  const { app, plant, save, call, read } = await createHotelWithTypes()
  const fields = ['shelf', 'keeper', 'area'].map(name => ({ name, label: name, type: 'string' as const }))
  const tool: Partial<TmToolRecord> = {
    key: 'found',
    accessedType: 'found',
    v2_tasks_type: 'FOUND',
    categoryTreeKey: 'things',
    trees: [{ key: 'things', additionalFields: fields }],
  }
  const things = plant('Seaview', null, 'tmToolType_things')
  const path = 'tmToolTypes/save?key=things'
  const bag = {
    parentID: things,
    name: 'Bag',
    additionalFields: {
      shelf: { value: 'B2' },
      keeper: { value: [{ type: 'user', ID: ben }] },
      area: { value: [] },
      unknown: { value: 1 },
    },
  }
  // The hotel has no such tool yet.
  expect((await save(ann, bag, path)).success).toBe(false)
  app.db.run('UPDATE quorls SET tmTools = ? WHERE ID = 1', JSON.stringify([tool]))
  expect((await save(ben, bag, path)).success).toBe(false)
  expect(await save(ann, bag, path)).toMatchObject({ success: true })
  const { children = [] } = await read('tmToolTypes/get?key=things')
  expect(children).toMatchObject([{ name: 'Bag' }])
  expect(children[0]!.additionalFields).toEqual({ shelf: 'B2', keeper: `[{"type":"user","ID":${ben}}]` })

  const typeID = children[0]!.ID
  expect(await call(ann, 'tmToolTypes/deleteType?key=things', { typeID, key: 'things' })).toEqual({ success: true })
})
