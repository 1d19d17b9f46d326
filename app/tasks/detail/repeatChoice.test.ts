import { expect, it } from 'vitest'
import { firstSettings, offeredDay, withRepeatSettings, type RepeatSettings } from './repeatChoice.ts'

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
])('%s, %s, with %j shows: %s', (d, state, shown, isShown) => {
  const settings = { ...firstSettings(), ...shown }
  expect(withRepeatSettings([day(d, state)], settings, settings, now)[0]!.hidden).toBe(!isShown)
})

it('selects what is shown, and lets go what is hidden', () => {
  const first = firstSettings()
  const all = { ...first, selectAll: true }
  const selected = (days: ReturnType<typeof day>[]) => days.map(one => one.selected)
  const days = withRepeatSettings([day(past), day(past, 'done'), day(future)], all, first, now)
  expect(selected(days)).toEqual([true, false, true])
  const fewer = { ...all, ignoreFuture: true }
  const left = withRepeatSettings(days, fewer, all, now)
  expect(selected(left)).toEqual([true, false, false])
  // What comes back into sight was not chosen again.
  expect(selected(withRepeatSettings(left, all, fewer, now))).toEqual([true, false, false])
})
