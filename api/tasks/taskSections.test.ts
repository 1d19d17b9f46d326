import { expect, test } from 'vitest'
import { parseDay } from '../time/days.ts'
import { deadlineSection, prioritySection } from './taskSections.ts'

const day = 86_400
/** The test's time zone is an hour ahead of UTC, so the last hour of a UTC day belongs to the next day. */
const dayAt = (time: number) => Math.floor((time + 3600) / day)

test.for([
  ['Wednesday', '23.12.2026', 'Overdue Today Tomorrow This week This week This week Later'],
  ['Saturday', '26.12.2026', 'Overdue Today Tomorrow Later Later Later Later'],
  ['Sunday', '27.12.2026', 'Overdue Today Tomorrow Later Later Later Later'],
] as const)('sections by deadline, on a %s', ([, today, sections]) => {
  const midnight = parseDay(today)! * day - 3600
  const now = midnight + day / 2
  const deadlines = [now - 1, midnight + day - 1, ...[1, 2, 3, 4, 5].map(days => midnight + days * day)]
  const sectionOf = (deadline: number, isDone = false) => deadlineSection(deadline, isDone, now, dayAt)
  expect(deadlines.map(deadline => sectionOf(deadline)).join(' ')).toBe(sections)
  expect(sectionOf(0)).toBe('Tasks without deadline')
  expect([midnight - 1, midnight].map(deadline => sectionOf(deadline, true))).toEqual(['Done', 'Today'])
})

test('tasks to be dispatched have their own section only for users who dispatch', () => {
  const entry = { stateString: 'inDispatch', priority: 'max' } as const
  expect([prioritySection(entry), prioritySection(entry, false)]).toEqual(['Dispatchable', 'Maximum priority'])
})
