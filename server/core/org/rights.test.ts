import { expect, test } from 'vitest'
import { openHotel } from '../../testing/fixture.ts'
import { adminsOf, hasRight, isAdmin } from './rights.ts'
import { grantAccess } from './memberRights.ts'

test('permissions come from groups, administrators have all, and locks remove some', async () => {
  const { app, enter, get } = await openHotel()
  const { db } = app
  db.run(`UPDATE quorls SET tmTools = '[{"key": "found", "accessedType": "lostAndFound"}]' WHERE ID = 1`)
  grantAccess(db, 1, 3, { news: ['write'], lostAndFound: ['write'] })
  db.run("UPDATE memberships SET states = 'external,noTasks,noGlitch' WHERE userID = 4")
  db.run('INSERT INTO groupMembers (groupID, userID) VALUES (3, 4)')

  const [ann, ben, cem, dora] = [1, 2, 3, 4]
  const cases = [
    [ann, 1, 'handbook', 'category', true],
    [ann, 1, 'lostAndFound', 'statistic', true],
    [ann, 2, 'handbook', 'category', false],
    [ann, 2, 'repair', 'createSelf', true],
    [ben, 1, 'repair', 'createSelf', true],
    [ben, 1, 'news', 'write', true],
    [ben, 1, 'news', 'private', false],
    [ben, 2, 'repair', 'createSelf', false],
    [cem, 2, 'news', 'write', true],
    [dora, 1, 'news', 'write', true],
    [dora, 1, 'tasks', 'createSelf', false],
    [dora, 1, 'lostAndFound', 'write', false],
  ] as const
  for (const [userID, quorlID, module, action, expected] of cases) {
    expect([userID, quorlID, module, action, hasRight(db, userID, quorlID, module, action)]).toEqual([
      userID,
      quorlID,
      module,
      action,
      expected,
    ])
    const { rights } = (await get('/user/rightInfo.json', enter(userID))).json()
    expect(Boolean(rights[quorlID]?.[module]?.[action])).toBe(expected)
  }
})

test('a former member is no administrator, though still in the group', async () => {
  const { app } = await openHotel()
  const { db } = app
  db.run('INSERT INTO groupMembers (groupID, userID) VALUES (2, 1)')
  expect([adminsOf(db, 2), isAdmin(db, 1, 2)]).toEqual([[1, 3], true])
  db.run("UPDATE memberships SET isActivated = '0' WHERE quorlID = 2 AND userID = 1")
  expect([adminsOf(db, 2), isAdmin(db, 1, 2), isAdmin(db, 1, 1)]).toEqual([[3], false, true])
})
