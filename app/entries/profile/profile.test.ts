import type { ProfileAnswer } from '@api/account.ts'
import type { GroupEntry } from '@api/directory.ts'
import { expect, test } from 'vitest'
import { connectedNow, connectRequest, networksOf } from './networks.ts'
import { changeRequest, emptyProfile, fromServer, type SaveContext } from './profileValues.ts'
import { groupItem, suggestGroups } from './suggestGroups.ts'

const day = 86_400
const today = Math.floor(Date.now() / 1000)

const lift: ProfileAnswer = {
  user: {
    ID: 6,
    name: 'Lift engineer',
    givenName: 'Lift',
    surName: 'engineer',
    gender: 'male',
    chosenGender: null,
    position: '',
    department: '',
    telefon: '',
    personnelNumber: '',
    email: '',
    language: '',
    birthDate: Date.UTC(1980, 6, 1) / 1000,
    startDate: null,
    hasImage: false,
    image: null,
    lastChange: 0,
    passwordsDisabled: false,
  },
  isAdmin: true,
  absence: { startTime: today - 9 * day, endTime: today - 2 * day },
  imageInfos: null,
  user2quorls: [
    { quorlID: 1, isActivated: '1', states: 'external,noNews,noTasks,showUserImage' },
    { quorlID: 2, isActivated: '0', states: 'showUserImage' },
  ],
  autoLogout: '30',
  hideEmail: false,
  forceDateForTimeago: false,
  startingPage: '',
}

test('a profile comes back as it was, without an absence that is over', () => {
  const values = { ...emptyProfile(), ...fromServer(lift, '1') }
  expect(values).toMatchObject({ absenceEnd: null, chosenGender: 'male', showImage: ['1'] })
  const context: SaveContext = { scope: 'all', userID: 6, places: ['1'], isEmailHidden: true, isAdmin: true }
  expect(changeRequest(values, context)).toMatchObject({
    birthDate: '01.07.1980',
    startDate: '',
    absenceStart: '',
    absenceEnd: '',
    autoLogout: '30',
    isExternal: ['noNews', 'noTasks'],
    showUserImage: { 1: true },
    email: 'N/A',
    startingPage: null,
  })
  // The others keep what they must not change.
  expect(changeRequest(values, { ...context, isAdmin: false })).not.toHaveProperty('isExternal')
  expect(Object.keys(changeRequest(values, { ...context, scope: 'app' }))).not.toContain('givenName')
  expect(Object.keys(changeRequest(values, { ...context, scope: 'place' }))).not.toContain('language')
})

const group = (ID: number, tags: string[], isPublic: GroupEntry['isPublic'] = 1): GroupEntry => ({
  ID,
  name: `Group ${ID}`,
  quorlID: 2,
  isPublic,
  meta: { tagList: JSON.stringify(tags) },
})

test.each([
  ['Night porter, Front Office', [1]],
  ['front office and kitchen', [1, 4]],
  ['Gardener', []],
])('%s: the groups %j are suggested', (about, ids) => {
  const groups = [group(1, ['front office']), group(2, ['kitchen'], 2), group(3, ['kitchen']), group(4, ['Kitchen'])]
  expect(suggestGroups(groups, about, [groupItem(groups[2]!)]).map(({ ID }) => ID)).toEqual(ids)
})

test('another network offers its open groups, and hears which ones came and went', () => {
  const groups = { 1: group(1, []), 2: group(2, []), 3: group(3, []), 4: group(4, []) }
  const clearances = { 2: { 1: null, 2: 1, 3: 1, 4: '0' } } as const
  const networks = networksOf({ connectClearances: clearances, groupsByQuorl: { 2: groups } }, [1, 2, '4'])
  expect(networks[0]).toMatchObject({ quorlID: '2', fixed: [{ ID: 4 }] })
  const before = connectedNow(networks, [1, 2, '4'])
  const now = { 2: [groupItem(groups[2]), groupItem(groups[3])] }
  expect(connectRequest(before, now, false)).toEqual({
    2: { groups: [2, 3], addedGroups: [3], removedGroups: [1] },
  })
})
