import { buildDirectory, quorls } from '@/core/org/quorls.ts'
import { expect, it, vi } from 'vitest'
import { mentionSearch } from './mentionSearch.ts'

const names = ['Ann', 'Ben', 'Cem']
const group = (ID: number, name: string) => ({ ID, name, quorlID: 1, isPublic: 1 as const })
const groups = { 5: group(5, 'Bar'), 6: group(6, 'Kitchen') }
const group2user = { 5: [1], 6: [2, 3] }
quorls.set(
  buildDirectory({
    quorls: [{ ID: 1, name: 'Seaview', products: [] }],
    users: Object.fromEntries(names.map((name, at) => [at + 1, { ID: at + 1, name }])),
    groups,
    quorl2user: { 1: names.map((_, at) => ({ userID: at + 1, isActivated: '1', managedBy: '', states: '' })) },
    group2user,
  }),
)
quorls.setGroup2User(group2user)

it.each<[string, () => Promise<number[]>, string]>([
  ['users with access come first, also in groups', async () => [1, 3], 'Ben Kitchen Bar Ann Cem'],
  ['offline, the default order stays', () => Promise.reject(new Error('offline')), 'Bar Kitchen Ann Ben Cem'],
])('%s', async (_, findWithoutAccess, expected) => {
  const { find } = mentionSearch({ quorlID: 1, findWithoutAccess })
  // The directory is searched in batches.
  await vi.waitFor(async () => expect((await find('')).map(({ name }) => name).join(' ')).toBe(expected))
})
