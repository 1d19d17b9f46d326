import type { QuorlGlobalsRecord } from '@api/org/directory.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { computed } from 'vue'
import { people } from './people.ts'
import { buildDirectory, quorls } from '../org/quorls.ts'
import {
  computeExternalUsers,
  recipientItems,
  jsonToRecipients,
  recipientsToJson,
  userIsInRecipients,
} from './recipients.ts'

const globals = vi.hoisted(() => ({ value: undefined as QuorlGlobalsRecord | undefined }))
vi.mock('../org/quorlGlobals.ts', () => ({ currentGlobals: globals }))

const member = (userID: number, states = '', isActivated = '1') => ({ userID, isActivated, managedBy: '', states })

beforeEach(() => {
  globals.value = { ID: 1, name: 'Seaview', wording: { handovers: 'Logbook' } }
  quorls.set(
    buildDirectory({
      quorls: [
        { ID: 1, name: 'Seaview', products: [], mainColor: '0b6b62' },
        { ID: 2, name: 'Park', products: [], mainColor: 'red;x' },
      ],
      users: {
        1: { ID: 1, name: 'Ann', homequorlID: 1 },
        2: { ID: 2, name: 'Ben', homequorlID: 9 },
        3: { ID: 3, name: 'Cem' },
        4: { ID: 4, name: 'Cem', position: 'Waiter', department: 'Bar' },
      },
      groups: {
        5: { ID: 5, name: 'Kitchen', quorlID: 1, isPublic: 1, meta: { color: '8a4b08' } },
        6: { ID: 6, name: 'Gone', quorlID: 1, isPublic: 2 },
        7: { ID: 7, name: 'Guests', quorlID: 1, isPublic: 1 },
      },
      quorl2user: {
        1: [
          member(1),
          member(2, 'external,noNews,noHandovers'),
          member(3, 'external,noTasks', '0'),
          member(4, 'external,noTasks'),
        ],
        2: [member(1), member(4)],
      },
      group2user: { 5: [1, 2], 7: [3, 4] },
    }),
  )
  quorls.setGroup2User({ 5: [1, 2], 7: [3, 4] })
  quorls.setNames({ 9: 'Head office' })
})

test('returns names, colours and states of users, groups and quorls', () => {
  expect(people.getIsExternal(2, 1)).toBe(true)
  expect(people.getIsExternal(2, 2)).toBe(false)
  expect(people.getExcludedAreasForUser(2).map(area => area.text)).toEqual(['Logbook', 'News'])
  expect(people.getUserHomeQuorl(2)).toMatchObject({ ID: 9, name: 'Head office' })
  expect(people.getGroupColor(5)).toBe('#8a4b08')
  expect(people.getGroupColor(6)).toBe('#000000')
  expect(people.getQuorlColor(2)).toBe('')
  expect([1, 3, 4].map(people.distinguishingText)).toEqual(['', 'No longer works here', 'Waiter, Bar'])
})

test('loads a user whom the directory lacks only once, and updates the name when it arrives', async () => {
  const responses: Record<string, object> = { '70': { user: { ID: 70, name: 'Zoë' } }, '71': {} }
  const fetching = vi.spyOn(globalThis, 'fetch').mockImplementation(async address => {
    return new Response(JSON.stringify(responses[/(\d+)\.json/.exec(String(address))![1]!]))
  })
  const name = computed(() => people.fromName(70))
  expect([name.value, people.fromName(70), people.fromName(71), people.fromName(undefined)]).toEqual(['', '', '', ''])
  await vi.waitFor(() => expect(name.value).toBe('Zoë'))
  await vi.waitFor(() => expect(people.isRemoved(71)).toBe(true))
  people.fromName(71)
  expect(fetching).toHaveBeenCalledTimes(2)

  quorls.set({ ...quorls.get() })
  people.fromName(71)
  await vi.waitFor(() => expect(people.isRemoved(71)).toBe(true))
  fetching.mockRestore()
})

test('converts recipients to IDs and back, as far as the directory knows them', () => {
  const items = jsonToRecipients({ user: [3, 1, 99], group: [6, 5] })
  expect(items.map(({ name }) => name)).toEqual(['Kitchen', 'Cem', 'Ann'])
  expect(recipientsToJson(items)).toEqual({ user: [3, 1], group: [5] })
  expect(recipientsToJson(items, true)).toEqual({ user: [], group: [], all: true })
  expect(jsonToRecipients({ user: [3, 1] }, { onlyActive: true }).map(({ ID }) => ID)).toEqual([1])
  expect(userIsInRecipients(2, items)).toBe(true)
  // A form must not remove recipients whom this device doesn't know yet.
  expect(recipientsToJson(recipientItems({ user: [3, 1, 99], group: [6, 5, 98] }))).toEqual({
    user: [3, 1, 99],
    group: [5, 98],
  })
})

test('counts the external users among the recipients, without those who have left or are locked out', () => {
  const items = jsonToRecipients({ user: [2], group: [5, 7] })
  expect(computeExternalUsers(items)).toBe(3)
  expect(computeExternalUsers(items, ['noTasks'])).toBe(2)
})
