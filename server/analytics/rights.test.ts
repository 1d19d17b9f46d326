import { expect, test } from 'vitest'
import type { Database } from '../core/data/database.ts'
import { findSession, createSession } from '../core/accounts/sessions.ts'
import { grantAccess } from '../core/org/memberRights.ts'
import { openHotel } from '../testing/fixture.ts'
import { metricAccess } from './rights.ts'

const [ann, ben, cem, dora] = [1, 2, 3, 4]
const [seaview, park] = [1, 2]
const kitchen = 3

const lostAndFound = { key: 'found', productName: 'lostAndFound', accessedType: 'lost', v2_tasks_type: 'LOST' }
const products = ['analytics', 'tasks2', 'repairTool', 'guestRequest', 'housekeeping', 'lostAndFound']
const all = ['tasks2', 'repairTool', 'guestRequest', 'housekeeping', 'found', 'member']

async function createHotels() {
  const { app } = await openHotel()
  app.db.run('UPDATE quorls SET products = ?, tmTools = ?', JSON.stringify(products), JSON.stringify([lostAndFound]))
  return app
}

type Change = (db: Database) => unknown

const grantRights =
  (rights: Parameters<typeof grantAccess>[3], quorlID = seaview): Change =>
  db =>
    grantAccess(db, quorlID, null, rights)

/** Gives a user or group access to hotels through a cluster. */
const cluster =
  (person: { userID: number } | { groupID: number }, tools: string[], quorlIDs = [park]): Change =>
  db => {
    const areaID = db.insert('analyticsAreas', { name: 'Coast' })
    for (const quorlID of quorlIDs) db.insert('analyticsAreaQuorls', { areaID, quorlID })
    db.insert('analyticsAreaPeople', { areaID, ...person, tools: JSON.stringify(tools) })
  }

const sql =
  (statement: string): Change =>
  db =>
    db.run(statement)

const read = { analytics: ['read'] } as const

const cases: [string, number, Change[], Record<number, string[]>][] = [
  ['none by default', ben, [], {}],
  ['everything in the hotel of an administrator', ann, [], { [seaview]: all }],
  [
    'everything in a hotel with the permission "read"',
    ben,
    [grantRights(read), grantRights(read, park)],
    { [seaview]: all },
  ],
  ['repairs with their own permission', ben, [grantRights({ repair: ['statistic'] })], { [seaview]: ['repairTool'] }],
  [
    'guest requests with their own permission',
    ben,
    [grantRights({ guest: ['statistic'] })],
    { [seaview]: ['guestRequest'] },
  ],
  ['a custom tool with its own permission', ben, [grantRights({ lost: ['statistic'] })], { [seaview]: ['found'] }],
  ...(['readOther', 'manage', 'administrate'] as const).map((right): (typeof cases)[number] => [
    `rooms with the permission "${right}"`,
    ben,
    [grantRights({ housekeeping: [right] })],
    { [seaview]: ['housekeeping'] },
  ]),
  ['no rooms for users who only see their own work', ben, [grantRights({ housekeeping: ['read', 'report'] })], {}],
  ['none without the product', ann, [sql(`UPDATE quorls SET products = '["tasks2"]'`)], {}],
  [
    'only entries if the hotel has just the product for their statistics',
    ann,
    [sql(`UPDATE quorls SET products = '["tmStatDiags", "repairTool", "housekeeping"]'`)],
    { [seaview]: ['repairTool'] },
  ],
  [
    'no tool that the hotel has switched off',
    ann,
    [sql(`UPDATE quorls SET products = '["analytics", "tasks2"]'`)],
    { [seaview]: ['tasks2', 'member'] },
  ],
  [
    'no area that is locked for the user',
    ben,
    [grantRights(read), sql(`UPDATE memberships SET states = 'noRepair,noGlitch,noMembers' WHERE userID = ${ben}`)],
    { [seaview]: ['tasks2', 'guestRequest', 'housekeeping'] },
  ],
  [
    'external users see only what was given to them personally',
    dora,
    [
      sql(`UPDATE memberships SET states = 'external,noTasks' WHERE userID = ${dora}`),
      grantRights({ ...read, guest: ['statistic'], housekeeping: ['readOther', 'manage'] }),
      cluster({ userID: dora }, ['repairTool', 'tasks2'], [seaview]),
    ],
    { [seaview]: ['repairTool'] },
  ],
  [
    'none in a hotel that the user has left',
    ann,
    [sql(`UPDATE memberships SET isActivated = '0' WHERE userID = ${ann} AND quorlID = ${seaview}`)],
    {},
  ],
  [
    'none from outside the network of the hotel',
    ben,
    [grantRights(read), sql(`UPDATE quorls SET networks = '["10.0.0.0/8"]'`)],
    {},
  ],

  [
    'through a cluster that names the user',
    ben,
    [cluster({ userID: ben }, ['tasks2', 'found'])],
    { [park]: ['tasks2', 'found'] },
  ],
  [
    'through a cluster that names a group of the user',
    ben,
    [cluster({ groupID: kitchen }, ['member'])],
    { [park]: ['member'] },
  ],
  [
    'none through clusters that name others',
    dora,
    [cluster({ groupID: kitchen }, all), cluster({ userID: cem }, all)],
    {},
  ],
  [
    'through several clusters, in addition to own permissions',
    ben,
    [
      grantRights({ repair: ['statistic'] }),
      cluster({ userID: ben }, ['tasks2'], [seaview, park]),
      cluster({ groupID: kitchen }, ['member']),
    ],
    { [seaview]: ['tasks2', 'repairTool'], [park]: ['tasks2', 'member'] },
  ],
  [
    'none through a group of a hotel that the user has left',
    ann,
    [
      cluster({ groupID: kitchen }, all),
      sql(`INSERT INTO groupMembers (groupID, userID) VALUES (${kitchen}, ${ann})`),
      sql(`UPDATE memberships SET isActivated = '0' WHERE userID = ${ann} AND quorlID = ${seaview}`),
    ],
    {},
  ],
  [
    'no tool of a cluster if the hotel has switched it off',
    ben,
    [cluster({ userID: ben }, all), sql(`UPDATE quorls SET products = '["analytics", "repairTool"]'`)],
    { [park]: ['repairTool', 'member'] },
  ],
  [
    'no locked area through a cluster, either',
    ben,
    [cluster({ userID: ben }, ['repairTool', 'tasks2'], [seaview]), sql("UPDATE memberships SET states = 'noRepair'")],
    { [seaview]: ['tasks2'] },
  ],
  [
    'no cluster from outside the network of the hotel',
    ben,
    [cluster({ userID: ben }, all), sql(`UPDATE quorls SET networks = '["10.0.0.0/8"]' WHERE ID = 2`)],
    {},
  ],
  [
    'no cluster on a device that the hotel has not approved',
    ben,
    [cluster({ userID: ben }, all), sql('UPDATE quorls SET approvedDevicesOnly = 1 WHERE ID = 2')],
    {},
  ],
]

test.each(cases)('access to metrics: %s', async (_, userID, changes, expected) => {
  const server = await createHotels()
  for (const change of changes) change(server.db)
  const sessionID = createSession(server.db, userID, { deviceID: 'phone', appOS: '', webAppVersion: '' })
  const request = { server, session: findSession(server.db, sessionID, '127.0.0.1') }
  const open = (among?: number[]) =>
    Object.fromEntries([...metricAccess(request, among)].map(([quorlID, tools]) => [quorlID, [...tools]]))
  expect(open()).toEqual(expected)
  expect(open([park])).toEqual(expected[park] ? { [park]: expected[park] } : {})
})
