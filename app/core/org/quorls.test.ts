/*
 * Builds a directory of two hotels from raw session lists and checks what the `quorls` store
 * returns for members, groups and custom tools. The store is filled once at module level, and both
 * tests only read from it.
 */
import { expect, it } from 'vitest'
import { buildDirectory, quorls } from './quorls.ts'

const tool = (name: string, more = {}) => ({
  key: 'lost',
  name,
  productName: 'lost',
  v2_tasks_type: 'LOST',
  baseCtrl: 'lost',
  ...more,
})

// Hotel 12 is listed first, yet 3 is searched first, since numeric object keys iterate in
// ascending order. User 404 has no user record, so the membership row is dropped and group 9
// counts two members.
quorls.set(
  buildDirectory({
    quorls: [
      { ID: 12, name: 'Park', products: [], tmTools: [tool('Found things'), tool('Lost things', { icon: 'x' })] },
      { ID: 3, name: 'Seaview', products: [], tmTools: [tool('Lost and found')] },
    ],
    users: { 1: { ID: 1, name: 'Ada' }, 2: { ID: 2, name: 'Bo' } },
    groups: { 9: { ID: 9, name: 'Kitchen', quorlID: 12, isPublic: 1 } },
    quorl2user: {
      3: [{ userID: 1, isActivated: '1', managedBy: '', states: '' }],
      12: [
        { userID: 1, isActivated: '2', managedBy: '2,5', states: 'external,noNews' },
        { userID: 2, isActivated: '4', managedBy: '', states: '' },
        { userID: 404, isActivated: '1', managedBy: '', states: '' },
      ],
    },
    group2user: { 9: [1, 2, 404] },
  }),
)

it('builds the members and groups of each quorl separately', () => {
  expect(quorls.getUser(1)).toEqual({ ID: 1, name: 'Ada', isActivated: '1' })
  expect(quorls.getUser('1', '12')).toMatchObject({ isExternal: true, states: ['external', 'noNews'] })
  expect(quorls.getGroup(9)).toMatchObject({ userCount: 2, externalUserCount: 1, userStatesCount: { noNews: 1 } })
  // Ada belongs to both hotels but counts once.
  expect(quorls.getTotalUsers()).toBe(2)
  expect(quorls.getUser(404)).toBeNull()
})

it('finds a tool by its quorl, and merges duplicates within one quorl', () => {
  expect(quorls.getTmToolByKey('lost')).toMatchObject({ name: 'Lost and found' })
  // Later records overwrite earlier ones field by field, so the second name wins.
  expect(quorls.getTmToolByKey('lost', '12')).toMatchObject({ name: 'Lost things', icon: 'x' })
  expect(quorls.getTmToolByKey('unknown')).toBe(false)
  expect(quorls.getTmTools(99)).toBeNull()
})
