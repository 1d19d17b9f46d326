import { user } from '@/core/session/user.ts'
import type { DashboardListConfig } from '@api/dashboard/records.ts'
import { parseDay } from '@api/time/days.ts'
import { expect, it, vi } from 'vitest'
import { listRows, pageFilters } from './boardList.ts'
import { boardList } from './boardLists.ts'
import { configFromFilters } from './storedFilters.ts'

const [me, colleague] = ['7', '8']
vi.spyOn(user, 'get').mockReturnValue({ ID: me } as ReturnType<typeof user.get>)
const today = parseDay('15.02.2026')!

const listOf = (config: DashboardListConfig) => boardList(config.type)!

it.each<[DashboardListConfig, Record<string, string>]>([
  [
    { type: 'tasks', filter: 'my', dateRange: 'today', showDone: 1, tmType: 'TASK' },
    { filter: 'my', showDone: '1', showExpired: '0', type: '', periodStart: '15.02.2026' },
  ],
  [
    { type: 'repair', filter: 'all', state: 'done', sort: 'newestState', categoryID: '5' },
    { filter: 'all', state: 'done', sort: 'newestState', categoryID: '5', parkingState: 'normal' },
  ],
  [
    { type: 'news', filter: 'my', sort: 'createTimeDesc' },
    { filter: '/mine', sort: 'createTime' },
  ],
  [
    { type: 'news', filter: 'my', userID: me },
    { filter: '/mine', userID: '7' },
  ],
  [
    { type: 'news', filter: 'my', userID: colleague },
    { filter: '/otherUser', userID: '8' },
  ],
  [
    { type: 'handover', filter: 'all', unreadOnly: true },
    { filter: '/all', unreadOnly: '1' },
  ],
  [
    { type: 'idea', filter: 'byMe', sort: 'createTimeDesc', userID: colleague },
    { filter: '/otherUser/byMe', sort: 'chronologically', otherUserID: '8' },
  ],
])('converts the settings %j to the filters %j and back', (config, expected) => {
  const list = listOf(config)
  const texts = pageFilters(list, config, today)
  expect(texts).toMatchObject(expected)
  expect({ ...config, ...configFromFilters(list.storedFilters, texts) }).toMatchObject(config)
})

it('"now" splits the entries of today, and tasks without a deadline are never overdue', () => {
  vi.useFakeTimers({ now: new Date('2026-02-15T12:00:00') })
  const at = (hour: number) => new Date(2026, 1, 15, hour).getTime() / 1000
  const tasks = [at(9), at(18), 0].map((deadline, taskID) => ({ taskID, title: String(taskID), deadline }))
  const shown = (customDateRange: DashboardListConfig['customDateRange']) => {
    const config = { type: 'tasks', dateRange: 'custom', customDateRange }
    return listRows(listOf(config), { events: tasks }, config, ['title']).map(({ title }) => title)
  }
  expect(shown({ from: '-180', to: 'now' })).toEqual(['0'])
  expect(shown({ from: 'now', to: '7' })).toEqual(['1', '2'])
  expect(shown({ from: '-1', to: '0' })).toHaveLength(3)
  vi.useRealTimers()
})

it('shows how many recipients have done a task that each of them has to do', () => {
  const entry = { taskID: 1, dayID: 1, title: 'Read the fire plan', stateString: 'open', options: {}, actions: {} }
  const config = { type: 'tasks' }
  function marksFor(stateDistribution: object) {
    const response = { events: [{ ...entry, recipients: [], stateDistribution }] }
    const [row] = listRows(listOf(config), response, config, ['title', 'state'])
    return row!.marks.map(({ text }) => text)
  }
  expect(marksFor({ done: 4, open: 18 })).toContain('4/22 done')
  expect(marksFor({ open: 22 })).toHaveLength(1)
})
