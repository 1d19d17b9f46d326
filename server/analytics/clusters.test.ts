import { expect, test } from 'vitest'
import type { AnalyticsArea, SaveAnalyticsArea } from '../../api/analytics/statistics.ts'
import { grantAccess } from '../core/org/memberRights.ts'
import { openHotel } from '../testing/fixture.ts'

const [ann, ben, cem, dora] = [1, 2, 3, 4]
const [seaview, park] = [1, 2]
const kitchen = 3

/** Ann manages both hotels, Ben only Seaview and Cem only Park. Ben and Cem can't see who works in the other hotel. */
async function createClusterHotels() {
  const { app, enter, get, post } = await openHotel()
  app.db.run(`UPDATE quorls SET products = '["analytics", "tasks2", "repairTool"]'`)
  app.db.run(`INSERT INTO groups (ID, quorlID, name) VALUES (10, ${seaview}, 'Managers'), (11, ${park}, 'Managers')`)
  app.db.run(`INSERT INTO groupMembers (groupID, userID) VALUES (10, ${ben}), (11, ${ann}), (11, ${cem})`)
  for (const [quorlID, groupID] of [
    [seaview, 10],
    [park, 11],
  ] as const)
    grantAccess(app.db, quorlID, groupID, { analytics: ['read'] })
  const sessions = [ann, ben, cem, dora].map(userID => enter(userID))
  const as = (userID: number) => sessions[userID - 1]
  const areas = async (userID: number): Promise<AnalyticsArea[]> =>
    (await get('/analytics/areas.json', as(userID))).json().areas
  return {
    db: app.db,
    areas,
    get: (userID: number, path: string) => get(path, as(userID)),
    save: async (userID: number, wish: Partial<SaveAnalyticsArea>) =>
      (await post('/analytics/areaSave', { name: 'Coast', quorls: [], users: [], groups: [], ...wish }, as(userID)))
        .statusCode,
    remove: async (userID: number, { ID }: AnalyticsArea) =>
      (await post('/analytics/areaDelete', { areaID: ID }, as(userID))).statusCode,
  }
}

const hotelsOf = (area?: AnalyticsArea) => area?.quorls.map(({ ID }) => ID)

test('a cluster gives access to metrics, but users with access cannot see each other', async () => {
  const { areas, get, save, remove } = await createClusterHotels()
  const wish = { quorls: [seaview, park], users: { [dora]: ['tasks2'] }, groups: { [kitchen]: ['repairTool'] } }
  expect(await save(ann, wish)).toBe(200)
  const quorls = [
    { ID: park, name: 'Park' },
    { ID: seaview, name: 'Seaview' },
  ]
  const [whole] = await areas(ann)
  expect(whole).toMatchObject({ name: 'Coast', quorls, users: wish.users, groups: wish.groups, mayChange: 'all' })
  expect(whole!.named).toEqual([
    { type: 'group', ID: kitchen, name: 'Kitchen' },
    { type: 'user', ID: dora, name: 'Dora Fox' },
  ])

  const told = await get(dora, '/admin/connectedQuorls/getMembers')
  expect(told.headers['x-stavora-cache-update']).toContain('figures')
  expect(told.json().members).toMatchObject([
    { ID: seaview, name: 'Seaview', isMember: true, tools: ['tasks2'] },
    { ID: park, name: 'Park', isMember: true, tools: ['tasks2'] },
  ])
  expect(await areas(dora)).toEqual([{ ID: whole!.ID, name: 'Coast', quorls, users: [], groups: [] }])
  expect(await save(dora, { areaID: whole!.ID, ...wish })).toBe(403)
  expect(await remove(dora, whole!)).toBe(403)

  expect(await remove(ann, whole!)).toBe(200)
  expect(await areas(dora)).toEqual([])
  expect(await save(ann, { areaID: whole!.ID, ...wish })).toBe(404)
})

test('access through a cluster includes the names of accessible tools and labels', async () => {
  const { db, get, save } = await createClusterHotels()
  const toolOf = (key: string) => ({
    key,
    name: key,
    productName: key,
    v2_tasks_type: key.toUpperCase(),
    baseCtrl: key,
  })
  db.run(
    'UPDATE quorls SET products = ?, tmTools = ?',
    JSON.stringify(['analytics', 'housekeeping', 'found', 'secret']),
    JSON.stringify([toolOf('found'), toolOf('secret')]),
  )
  for (const [name, activationStatus] of [
    ['Baby cot', 'activated'],
    ['Old', 'deactivated'],
  ])
    db.insert('workLabels', { quorlID: park, flavour: 'housekeeping', name, color: '', activationStatus })
  await save(ann, { quorls: [seaview, park], users: { [dora]: ['found', 'housekeeping'], [ben]: ['found'] } })
  const told = async (userID: number) => (await get(userID, '/admin/connectedQuorls/getMembers')).json().members
  const [own, other] = await told(dora)
  expect(own).not.toHaveProperty('tmTools')
  expect(other.tmTools).toMatchObject([{ key: 'found', name: 'found', v2_tasks_type: 'FOUND' }])
  expect(other.labels).toEqual([{ ID: expect.any(Number), name: 'Baby cot' }])
  expect((await told(ben)).at(-1)).not.toHaveProperty('labels')
})

test('only hotels whose metrics are all accessible can be added to a cluster', async () => {
  const { save } = await createClusterHotels()
  const cases: [number, number[], number][] = [
    [dora, [seaview], 403],
    [ben, [seaview, park], 403],
    [ben, [], 400],
    [ben, [seaview], 200],
    [ann, [seaview, park], 200],
  ]
  for (const [userID, quorls, status] of cases)
    expect([userID, quorls, await save(userID, { quorls })]).toEqual([userID, quorls, status])
})

test('a user who manages only some hotels of a cluster can remove them, but change nothing else', async () => {
  const { areas, save, remove } = await createClusterHotels()
  await save(ann, { quorls: [seaview, park], users: { [dora]: ['tasks2'] } })
  const [area] = await areas(ben)
  expect(area!.mayChange).toBe('hotels')
  expect(await remove(ben, area!)).toBe(403)

  const takenOver = { areaID: area!.ID, name: 'Mine', users: { [ben]: ['tasks2', 'repairTool'] } }
  expect(await save(ben, { ...takenOver, quorls: [seaview] })).toBe(200)
  expect(await areas(ann)).toMatchObject([{ name: 'Coast', users: { [dora]: ['tasks2'] } }])
  expect(hotelsOf((await areas(ann))[0])).toEqual([park, seaview])

  expect(await save(ben, { ...takenOver, quorls: [] })).toBe(200)
  expect(hotelsOf((await areas(ann))[0])).toEqual([park])
  expect(await save(ben, { ...takenOver, quorls: [seaview] })).toBe(403)
})

test('saving a cluster keeps users whom the editor cannot see, but adds no others of them', async () => {
  const { areas, save } = await createClusterHotels()
  await save(ann, { quorls: [park], users: { [dora]: ['tasks2'] }, groups: { [kitchen]: ['tasks2'] } })
  const [area] = await areas(cem)
  expect(area!.named).toHaveLength(2)
  const users = { [dora]: ['repairTool'], [ben]: ['tasks2'], [ann]: ['tasks2'] }
  expect(await save(cem, { areaID: area!.ID, quorls: [park], users, groups: area!.groups })).toBe(200)
  expect(await areas(cem)).toMatchObject([
    { users: { [dora]: ['repairTool'], [ann]: ['tasks2'] }, groups: { [kitchen]: ['tasks2'] } },
  ])
  expect((await areas(cem))[0]!.users).not.toHaveProperty(String(ben))
})

test('merges changes that two users make at the same time', async () => {
  const { areas, save } = await createClusterHotels()
  const found = { name: 'Coast', quorls: [seaview, park], users: { [dora]: ['tasks2'], [cem]: ['tasks2'] }, groups: [] }
  await save(ann, found as SaveAnalyticsArea)
  const change = async (wish: object) =>
    save(ann, { ...found, areaID: (await areas(ann))[0]!.ID, former: found, ...wish } as SaveAnalyticsArea)
  expect(await change({ users: { [cem]: ['tasks2'] }, quorls: [seaview] })).toBe(200)
  expect(await change({ name: 'Sea', users: { [dora]: ['tasks2'], [cem]: ['repairTool'] } })).toBe(200)
  const [area] = await areas(ann)
  expect(area).toMatchObject({ name: 'Sea', groups: [] })
  expect(area!.users).toEqual({ [cem]: ['repairTool'] })
  expect(hotelsOf(area)).toEqual([seaview])
})

test('giving a user a tool does not give back another tool, or access, that was withdrawn meanwhile', async () => {
  const { areas, save } = await createClusterHotels()
  const former = { name: 'Coast', quorls: [seaview], users: { [dora]: ['tasks2', 'member'] }, groups: {} }
  await save(ann, former as SaveAnalyticsArea)
  const [area] = await areas(ann)
  const change = (tools?: string[]) =>
    save(ann, { ...former, areaID: area!.ID, former, users: tools ? { [dora]: tools } : {} } as SaveAnalyticsArea)
  await change(['tasks2'])
  await change(['tasks2', 'member', 'repairTool'])
  expect((await areas(ann))[0]!.users).toEqual({ [dora]: ['tasks2', 'repairTool'] })
  await change()
  await change(['tasks2', 'member', 'repairTool'])
  expect((await areas(ann))[0]!.users).toEqual([])
})

test('limits the size of all clusters of a creator, so that they cannot slow down the analytics of others', async () => {
  const { areas, save } = await createClusterHotels()
  const tools = Array.from({ length: 100 }, (_, at) => `${at}`.padEnd(100, 'x'))
  const wish = { quorls: [seaview], users: { [ann]: tools, [ben]: tools, [dora]: tools } }
  const answers: number[] = []
  for (let at = 0; at < 11; at++) answers.push(await save(ann, wish))
  expect(answers.slice(0, 9)).toEqual(Array(9).fill(200))
  expect(answers.at(-1)).toBe(409)
  const [first] = await areas(ann)
  expect(await save(ann, { ...wish, areaID: first!.ID })).toBe(200)
})
