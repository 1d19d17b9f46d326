import { buildDirectory, quorls } from '@/core/org/quorls.ts'
import { expect, test, vi } from 'vitest'
import { recipientsSearch, type RecipientsOptions } from './recipientsSearch.ts'

const member = (userID: number, states = '', isActivated = '1') => ({ userID, isActivated, managedBy: '', states })
const group = (ID: number, name: string, quorlID: number, isPublic: 0 | 1 | 2 = 1) => ({ ID, name, quorlID, isPublic })

quorls.set(
  buildDirectory({
    quorls: [
      { ID: 1, name: 'Seaview', products: [] },
      { ID: 2, name: 'Park', products: [] },
    ],
    users: {
      1: { ID: 1, name: 'Ann Lee', position: 'Night porter' },
      2: { ID: 2, name: 'Ben Bo' },
      3: { ID: 3, name: 'Cem Ay' },
      4: { ID: 4, name: 'Dora Fox' },
    },
    groups: {
      5: group(5, 'Kitchen', 1),
      6: group(6, 'Night shift', 1),
      7: group(7, 'Nobody', 1),
      8: group(8, 'Admin', 1, 0),
      9: group(9, 'Garden', 2),
    },
    quorl2user: {
      1: [member(1), member(2, 'noTasks'), member(3, '', '0'), member(4, '', '2')],
      2: [member(1, 'noTasks'), member(2)],
    },
    group2user: { 5: [1], 6: [2], 8: [1], 9: [1] },
  }),
)
quorls.setGroup2User({ 5: [1], 6: [2], 8: [1], 9: [1] })
quorls.setUser2Groups({ 1: [5, 8, 9], 2: [6] })

test.each<[text: string, options: RecipientsOptions, found: string[]]>([
  ['', {}, ['Garden', 'Kitchen', 'Night shift', 'Ann Lee', 'Ben Bo']],
  ['', { quorlID: 1, groups: false, includeInactive: true }, ['Ann Lee', 'Ben Bo', 'Cem Ay']],
  ['', { quorlID: 1, exclusionStates: ['noTasks'] }, ['Kitchen', 'Ann Lee']],
  ['', { quorlID: [1, 2], users: false, groupsWithoutUsers: true }, ['Garden', 'Kitchen', 'Night shift', 'Nobody']],
  ['', { restrictUsers: ['2'], restrictGroups: [5] }, ['Kitchen', 'Ben Bo']],
  ['night', {}, ['Night shift', 'Ann Lee', 'Ben Bo']],
  ['kitchen', { groups: false }, ['Ann Lee']],
])('"%s" with %j finds %j', async (text, options, found) => {
  const api = recipientsSearch.get(options)
  await vi.waitFor(() => expect(api.isReady).toBe(true))
  expect(api.search(text).map(({ name }) => name)).toEqual(found)
})
