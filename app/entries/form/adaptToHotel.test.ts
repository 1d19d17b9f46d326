import { buildDirectory, quorls, type DirectoryLists } from '@/core/org/quorls.ts'
import { freeTag } from '@/core/people/recipients.ts'
import { expect, it } from 'vitest'
import { adaptToHotel } from './adaptToHotel.ts'

const group = (ID: number, quorlID: number, name: string) => ({ ID, quorlID, name, isPublic: 1 })

it('uses a template of another hotel with groups of the same name, and with users who work in both', () => {
  const lists = {
    quorls: [{ ID: 1 }, { ID: 2 }],
    users: { 5: { ID: 5 }, 6: { ID: 6 } },
    groups: { 10: group(10, 1, 'Maids'), 11: group(11, 1, 'Porters'), 20: group(20, 2, 'MAIDS') },
    quorl2user: {
      2: [
        { userID: 5, isActivated: '1' },
        { userID: 6, isActivated: '0' },
      ],
    },
    group2user: {},
  }
  quorls.set(buildDirectory(lists as unknown as DirectoryLists))
  const chosen = (type: 'group' | 'user', ID: number, name = '') => ({ type, ID, name })
  const place = { type: 'category' as const, ID: 7, name: '101', shortName: '101' }
  const template = {
    title: 'Fire drill',
    tags: [freeTag('safety')],
    readers: [chosen('group', 10, 'Maids'), chosen('group', 11, 'Porters'), chosen('user', 5), chosen('user', 6)],
    observers: [chosen('user', 6)],
    location: [place],
  }
  expect(adaptToHotel(template, 2)).toEqual({
    title: 'Fire drill',
    tags: [freeTag('safety')],
    readers: [chosen('group', 20, 'MAIDS'), chosen('user', 5)],
    observers: [],
  })
})
