import { expect, it } from 'vitest'
import { defaultSettings, offeredDay, withRepeatSettings, type RepeatSettings } from './selectableOccurrences.ts'

const now = new Date(2026, 11, 23, 10)
const day = (d: string, statusType = 'inProgress') => offeredDay({ d, startDayID: d, statusType: statusType as never })
const [past, today, future] = ['2026/12/20', '2026/12/23', '2026/12/24']

it.each<[day: string, state: string, shown: Partial<RepeatSettings>, isShown: boolean]>([
  [past, 'inProgress', {}, true],
  [past, 'done', {}, false],
  [past, 'done', { ignoreDone: false }, true],
  [past, 'inProcess', {}, false],
  [future, 'inProgress', {}, true],
  [future, 'inProgress', { ignoreFuture: true }, false],
  [future, 'done', {}, false],
  [today, 'done', { ignoreDone: false }, false],
  [today, 'done', { ignoreToday: false }, true],
  [today, 'inProcess', { ignoreToday: false }, false],
  [today, 'inProcess', { ignoreProcess: false }, true],
])('%s, %s, with %j is visible: %s', (d, state, shown, isShown) => {
  const settings = { ...defaultSettings(), ...shown }
  expect(withRepeatSettings([day(d, state)], settings, settings, now)[0]!.hidden).toBe(!isShown)
})

it('selects visible days, and deselects hidden ones', () => {
  const first = defaultSettings()
  const all = { ...first, selectAll: true }
  const selected = (occurrences: ReturnType<typeof day>[]) => occurrences.map(offered => offered.selected)
  const occurrences = withRepeatSettings([day(past), day(past, 'done'), day(future)], all, first, now)
  expect(selected(occurrences)).toEqual([true, false, true])
  const fewer = { ...all, ignoreFuture: true }
  const left = withRepeatSettings(occurrences, fewer, all, now)
  expect(selected(left)).toEqual([true, false, false])
  // An occurrence that becomes visible again isn't selected again.
  expect(selected(withRepeatSettings(left, all, fewer, now))).toEqual([true, false, false])
})
