import type { ProfileAnswer } from '@api/account/account.ts'
import type { GroupEntry } from '@api/org/directory.ts'
import { expect, test } from 'vitest'
import { currentGroups, connectRequest, otherHotels } from './otherHotels.ts'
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

test('sends only changed fields, and leaves out a past absence', () => {
  const before = { ...emptyProfile(), ...fromServer(lift, '1') }
  expect(before).toMatchObject({
    absenceEnd: null,
    chosenGender: 'male',
    showImage: ['1'],
    locks: ['noNews', 'noTasks'],
  })
  const context: SaveContext = { scope: 'all', userID: 6, places: ['1'], isEmailHidden: true, isAdmin: true }
  expect(changeRequest(before, before, context)).toEqual({ userID: 6 })

  const now = { ...before, position: 'Chief', locks: ['noNews'], locale: 'de', absenceStart: today, absenceEnd: today }
  const sent = (changes: Partial<SaveContext>) => Object.keys(changeRequest(now, before, { ...context, ...changes }))
  const absence = ['absenceStart', 'absenceEnd']
  expect(sent({})).toEqual(expect.arrayContaining(['position', 'isExternal', 'language', ...absence]))
  expect(changeRequest({ ...before, absenceEnd: today }, before, context)).toMatchObject({ absenceStart: '' })
  expect(changeRequest({ ...before, gender: 'diverse' }, before, context)).toMatchObject({ chosenGender: 'male' })
  expect(changeRequest({ ...before, isExternal: false }, before, context)).toMatchObject({ isExternal: null })
  // Other users can't change these fields.
  expect(sent({ isAdmin: false })).not.toContain('isExternal')
  expect(sent({ scope: 'app' })).not.toContain('position')
  expect(sent({ scope: 'place' })).not.toContain('language')
})

test.each(['Pacific/Auckland', 'America/Los_Angeles'])(
  'an absence in %s keeps its dates in any time zone',
  timezone => {
    const noon = new Date()
    noon.setHours(12, 0, 0, 0)
    const there = new Date(noon.toLocaleString('en-US', { timeZone: timezone }))
    const startTime = noon.getTime() / 1000
    const { absenceStart } = fromServer(
      { ...lift, absence: { startTime, endTime: startTime + 2 * day } },
      '1',
      timezone,
    )
    expect(new Date(absenceStart! * 1000).toDateString()).toBe(there.toDateString())
  },
)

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
])('%s: suggests the groups %j', (about, ids) => {
  const groups = [group(1, ['front office']), group(2, ['kitchen'], 2), group(3, ['kitchen']), group(4, ['Kitchen'])]
  expect(suggestGroups(groups, about, [groupItem(groups[2]!)]).map(({ ID }) => ID)).toEqual(ids)
})

test('offers the open groups of another hotel, and sends which were added and removed', () => {
  const groups = { 1: group(1, []), 2: group(2, []), 3: group(3, []), 4: group(4, []) }
  const clearances = { 2: { 1: null, 2: 1, 3: 1, 4: '0' } } as const
  const networks = otherHotels({ connectClearances: clearances, groupsByQuorl: { 2: groups } }, [1, 2, '4'])
  expect(networks[0]).toMatchObject({ quorlID: '2', fixed: [{ ID: 4 }] })
  const before = currentGroups(networks, [1, 2, '4'])
  const now = { 2: [groupItem(groups[2]), groupItem(groups[3])] }
  expect(connectRequest(before, now, false)).toEqual({
    2: { groups: [2, 3], addedGroups: [3], removedGroups: [1] },
  })
})
