import { expect, test } from 'vitest'
import { addNode } from '../core/org/trees.ts'
import { ann, ben, cem, openTaskHotel } from '../tasks/fixture.ts'

/** Everything in Seaview has "secret" in its name. Cem works in Park, but knows the IDs. */
async function openSecrets() {
  const hotel = await openTaskHotel()
  const { app, attach, call, create, detail } = hotel
  app.db.run("UPDATE users SET name = 'Secret Ben' WHERE ID = ?", ben)
  app.db.run("UPDATE groups SET name = 'Secret kitchen' WHERE ID = 3")
  const node = { tree: 'locations', quorlID: 1, name: 'Secret cellar', createTime: 1 } as const
  const cellar = addNode(app.db, { ...node, parentID: addNode(app.db, { ...node, parentID: null }) })
  const quests = [{ quest: 'Secret door', questType: 'quest', response: 'none' } as const]
  const { ticket, checklist } = await attach(ann, { quests })
  const content = Buffer.from('x').toString('base64')
  const baseMedia = [{ type: 'text', format: 'secret', baseData: content, hash: 1 }]
  const { files } = await call(ann, 'tasks/attachement/uploadBase64', { ticket, baseMedia })
  const entry = await detail(ann, await create('Secret party', { basicData: { ticket, locationID: cellar } }))

  /** Creates a task as Cem that refers to these IDs. Returns everything that he can read of it. */
  async function makeOwn(basicData: object, recipients = {}) {
    const form = { editOptions: { taskID: 0 }, stateOptions: {}, timeOptions: {} }
    const { event } = await call(cem, 'tasks2/edit', {
      ...form,
      basicData: { head: 'Mine', quorlID: 2, ...basicData },
      recipients: { user: [cem], ...recipients },
    })
    const cols = { recipients: true, location: true, locationPath: true, category: true, categoryPath: true }
    const table = { type: '', quorlID: 2, cols, format: 'csv' }
    const visibleData = [event, await detail(cem, event), await call(cem, 'tmExport/task2Export', table)]
    expect(JSON.stringify(visibleData)).toContain('Cem')
    return visibleData
  }
  return { ...hotel, entry, file: files[0], cellar, checklist, makeOwn }
}

type Secrets = Awaited<ReturnType<typeof openSecrets>>

/** Creates an entry as Cem, with this reference among its attachments. */
async function withReference({ call, makeOwn }: Secrets, reference: object) {
  const { ticket } = await call(cem, 'tasks/attachement/getTicket', {})
  await call(cem, 'tasks/attachement/addRef', { ticket, ...reference })
  return makeOwn({ ticket })
}

test.for<[string, (secrets: Secrets) => Promise<unknown>]>([
  ['people and groups', ({ makeOwn }) => makeOwn({}, { user: [cem, ben], group: [3] })],
  ['a place', ({ makeOwn, cellar }) => makeOwn({ locationID: cellar, categoryID: cellar })],
  ['a checklist', secrets => withReference(secrets, { role: 'checklist', item: { ID: secrets.checklist.ID } })],
  [
    'an entry that follows',
    secrets => {
      const { taskID, dayID } = secrets.entry
      return withReference(secrets, { role: 'TASK/followUp', item: { type: 'TASK', taskID, dayID } })
    },
  ],
  [
    'the files of an entry',
    async ({ call, makeOwn, entry }) => {
      const { ticket } = await call(cem, 'tasks/attachement/getTicket', { poolId: entry.attachementPoolID })
      return makeOwn({ ticket })
    },
  ],
  [
    'a file in an archive',
    async ({ call, get, file }) => {
      const { requestID } = await call(cem, 'attachements/zipped', { attachements: [file.ID] })
      return (await get(`/uploads/zip/${requestID}.zip`)).body
    },
  ],
])('an ID from another hotel reveals nothing: %s', async ([, detour]) => {
  const secrets = await openSecrets()
  for (const word of ['cellar', 'door', '1.secret']) expect(JSON.stringify(secrets.entry)).toContain(word)
  expect(JSON.stringify(await detour(secrets))).not.toMatch(/secret/i)
})
