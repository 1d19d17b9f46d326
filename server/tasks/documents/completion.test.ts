import type { Grouping } from '../../../api/tasks/checklistStatistic.ts'
import { expect, test } from 'vitest'
import { parseDay } from '../../core/time/localTime.ts'
import { completionRows, type AnsweredDay } from './completion.ts'

const answered = (date: string, done: number, taskID = 1): AnsweredDay => ({
  taskID,
  dayID: Number(date.replaceAll('-', '')),
  date: parseDay(date)!,
  questCount: 10,
  states: { done, skipped: 1, problem: 0, process: 0 },
})

test.each<[days: string[], grouping: Grouping, rows: [name: string, start: string, end: string, done: number][]]>([
  [
    ['2026-03-28', '2026-03-29'],
    'daily',
    [
      ['2026-03-29', '2026-03-29', '2026-03-29', 2],
      ['2026-03-28', '2026-03-28', '2026-03-28', 1],
    ],
  ],
  [
    ['2026-12-27', '2026-12-31', '2027-01-03'],
    'weekly',
    [
      ['53-2026', '2026-12-28', '2027-01-03', 5],
      ['52-2026', '2026-12-21', '2026-12-27', 1],
    ],
  ],
  [['2024-12-30'], 'weekly', [['1-2025', '2024-12-30', '2025-01-05', 1]]],
  [['2024-02-29', '2024-02-01'], 'monthly', [['2-2024', '2024-02-01', '2024-02-29', 3]]],
  [['2026-10-01', '2026-12-31'], 'quarterly', [['quarter-4-2026', '2026-10-01', '2026-12-31', 3]]],
  [
    ['2025-12-31', '2026-01-01'],
    'annual',
    [
      ['2026', '2026-01-01', '2026-12-31', 2],
      ['2025', '2025-01-01', '2025-12-31', 1],
    ],
  ],
])('completed answers of %j, grouped %s', (days, grouping, expected) => {
  const rows = completionRows(
    days.map((day, at) => answered(day, at + 1)),
    grouping,
  )
  expect(rows.map(row => [row.dateGroup, row.startDate, row.endDate, row.states.done])).toEqual(expected)
})

test('a row links to its task, unless there are several on that day', () => {
  const [row] = completionRows([answered('2026-05-01', 1)], 'daily')
  expect(row).toMatchObject({ taskID: 1, dayID: 20260501 })
  const [both] = completionRows([answered('2026-05-01', 1), answered('2026-05-01', 4, 2)], 'daily')
  expect(both).toMatchObject({ questCount: 20, states: { done: 5, skipped: 2 } })
  expect(both).not.toHaveProperty('taskID')
})
