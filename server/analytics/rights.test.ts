import { expect, test } from 'vitest'
import type { Database } from '../core/data/database.ts'
import { findSession, openSession } from '../core/accounts/sessions.ts'
import { grant } from '../core/house/usualRights.ts'
import { openHotel } from '../testing/fixture.ts'
import { openFigures } from './rights.ts'

const [ann, ben, cem, dora] = [1, 2, 3, 4]
const [seaview, park] = [1, 2]
const kitchen = 3

const lostAndFound = { key: 'found', productName: 'lostAndFound', accessedType: 'lost', v2_tasks_type: 'LOST' }
const products = ['analytics', 'tasks2', 'repairTool', 'guestRequest', 'housekeeping', 'lostAndFound']
const all = ['tasks2', 'repairTool', 'guestRequest', 'housekeeping', 'found', 'member']

async function openGroup() {
  const { app } = await openHotel()
  app.db.run('UPDATE quorls SET products = ?, tmTools = ?', JSON.stringify(products), JSON.stringify([lostAndFound]))
  return app
}

type Change = (db: Database) => unknown

const give =
  (rights: Parameters<typeof grant>[3], quorlID = seaview): Change =>
  db =>
    grant(db, quorlID, null, rights)

/** A cluster of one hotel, or of several. */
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
  ['nothing by what everybody may do', ben, [], {}],
  ['an administrator sees all of her hotel', ann, [], { [seaview]: all }],
  ['"read" opens all of one hotel', ben, [give(read), give(read, park)], { [seaview]: all }],
  ['repairs by their own right', ben, [give({ repair: ['statistic'] })], { [seaview]: ['repairTool'] }],
  ['guest requests by theirs', ben, [give({ guest: ['statistic'] })], { [seaview]: ['guestRequest'] }],
  ["a hotel's own tool by its own", ben, [give({ lost: ['statistic'] })], { [seaview]: ['found'] }],
  ...(['readOther', 'manage', 'administrate'] as const).map((right): (typeof cases)[number] => [
    `rooms by "${right}"`,
    ben,
    [give({ housekeeping: [right] })],
    { [seaview]: ['housekeeping'] },
  ]),
  ['no own rooms only', ben, [give({ housekeeping: ['read', 'report'] })], {}],
  ['nothing without the product', ann, [sql(`UPDATE quorls SET products = '["tasks2"]'`)], {}],
  [
    'only entries where a hotel has no more than their statistics',
    ann,
    [sql(`UPDATE quorls SET products = '["tmStatDiags", "repairTool", "housekeeping"]'`)],
    { [seaview]: ['repairTool'] },
  ],
  [
    'no tool that is switched off',
    ann,
    [sql(`UPDATE quorls SET products = '["analytics", "tasks2"]'`)],
    { [seaview]: ['tasks2', 'member'] },
  ],
  [
    'no area from which she is locked out',
    ben,
    [give(read), sql(`UPDATE memberships SET states = 'noRepair,noGlitch,noMembers' WHERE userID = ${ben}`)],
    { [seaview]: ['tasks2', 'guestRequest', 'housekeeping'] },
  ],
  [
    'people from outside what is given to them, and not to all of a department',
    dora,
    [
      sql(`UPDATE memberships SET states = 'external,noTasks' WHERE userID = ${dora}`),
      give({ ...read, guest: ['statistic'], housekeeping: ['readOther', 'manage'] }),
      cluster({ userID: dora }, ['repairTool', 'tasks2'], [seaview]),
    ],
    { [seaview]: ['repairTool'] },
  ],
  [
    'nothing where she no longer works',
    ann,
    [sql(`UPDATE memberships SET isActivated = '0' WHERE userID = ${ann} AND quorlID = ${seaview}`)],
    {},
  ],
  [
    'nothing of a hotel that opens to its own network',
    ben,
    [give(read), sql(`UPDATE quorls SET networks = '["10.0.0.0/8"]'`)],
    {},
  ],

  ['a cluster that names her', ben, [cluster({ userID: ben }, ['tasks2', 'found'])], { [park]: ['tasks2', 'found'] }],
  ['one that names her group', ben, [cluster({ groupID: kitchen }, ['member'])], { [park]: ['member'] }],
  ['none that names others', dora, [cluster({ groupID: kitchen }, all), cluster({ userID: cem }, all)], {}],
  [
    'several, beside her own rights',
    ben,
    [
      give({ repair: ['statistic'] }),
      cluster({ userID: ben }, ['tasks2'], [seaview, park]),
      cluster({ groupID: kitchen }, ['member']),
    ],
    { [seaview]: ['tasks2', 'repairTool'], [park]: ['tasks2', 'member'] },
  ],
  [
    'no group of a hotel that she has left',
    ann,
    [
      cluster({ groupID: kitchen }, all),
      sql(`INSERT INTO groupMembers (groupID, userID) VALUES (${kitchen}, ${ann})`),
      sql(`UPDATE memberships SET isActivated = '0' WHERE userID = ${ann} AND quorlID = ${seaview}`),
    ],
    {},
  ],
  [
    'no tool of a cluster that its hotel has switched off',
    ben,
    [cluster({ userID: ben }, all), sql(`UPDATE quorls SET products = '["analytics", "repairTool"]'`)],
    { [park]: ['repairTool', 'member'] },
  ],
  [
    'no area from which she is locked out, by a cluster either',
    ben,
    [cluster({ userID: ben }, ['repairTool', 'tasks2'], [seaview]), sql("UPDATE memberships SET states = 'noRepair'")],
    { [seaview]: ['tasks2'] },
  ],
  [
    'no cluster looks into a hotel from elsewhere',
    ben,
    [cluster({ userID: ben }, all), sql(`UPDATE quorls SET networks = '["10.0.0.0/8"]' WHERE ID = 2`)],
    {},
  ],
  [
    'nor with a device that the hotel did not admit',
    ben,
    [cluster({ userID: ben }, all), sql('UPDATE quorls SET approvedDevicesOnly = 1 WHERE ID = 2')],
    {},
  ],
]

test.each(cases)('figures are open: %s', async (_, userID, changes, expected) => {
  const server = await openGroup()
  for (const change of changes) change(server.db)
  const sessionID = openSession(server.db, userID, { deviceID: 'phone', appOS: '', webAppVersion: '' })
  const asker = { server, session: findSession(server.db, sessionID, '127.0.0.1') }
  const open = (among?: number[]) =>
    Object.fromEntries([...openFigures(asker, among)].map(([quorlID, tools]) => [quorlID, [...tools]]))
  expect(open()).toEqual(expected)
  expect(open([park])).toEqual(expected[park] ? { [park]: expected[park] } : {})
})
