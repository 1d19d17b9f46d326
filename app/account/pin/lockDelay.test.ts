/*
 * Runs `lockDelayMs` for a member whose only group is 4, with one row per combination of delay and
 * group setting.
 */
import { expect, test } from 'vitest'
import { lockDelayMs } from './lockDelay.ts'

/**
 * Half a minute, given as text: 0.5 × 60,000 gives the 30,000 ms expected below.
 */
const half = { mobilePinExpiration: '0.5' }

// The number 0 turns the lock off, while the text "0" gives a delay of 0. The lists hold "4" as
// text, so these rows also cover matching it with the number 4.
test.each<[settings: Parameters<typeof lockDelayMs>[0], after: number | undefined]>([
  [undefined, undefined],
  [{}, undefined],
  [{ mobilePinExpiration: 0 }, undefined],
  [{ mobilePinExpiration: 'false' }, undefined],
  [{ mobilePinExpiration: '0' }, 0],
  [half, 30_000],
  [{ ...half, mobilePinGroupSetting: 'all', mobilePinGroupList: [9] }, 30_000],
  [{ ...half, mobilePinGroupSetting: 'onlyGroups', mobilePinGroupList: [] }, undefined],
  [{ ...half, mobilePinGroupSetting: 'onlyGroups', mobilePinGroupList: ['4'] }, 30_000],
  [{ ...half, mobilePinGroupSetting: 'notGroups', mobilePinGroupList: ['4'] }, undefined],
  [{ ...half, mobilePinGroupSetting: 'notGroups', mobilePinGroupList: [] }, 30_000],
])('a member of group 4 under %j is locked out after %s ms', (settings, after) => {
  expect(lockDelayMs(settings, [4])).toBe(after)
})
