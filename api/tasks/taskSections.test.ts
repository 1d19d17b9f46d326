import { expect, test } from 'vitest'
import { readDay } from '../time/days.ts'
import { deadlineSection, prioritySection } from './taskSections.ts'

const day = 86_400
/** An hour before UTC, so that the last hour of its day belongs to the next one here. */
const dayAt = (time: number) => Math.floor((time + 3600) / day)

test.for([
  ['Wednesday', '23.12.2026', 'Overdue Today Tomorrow This week This week This week Later'],
  ['Saturday', '26.12.2026', 'Overdue Today Tomorrow Later Later Later Later'],
  ['Sunday', '27.12.2026', 'Overdue Today Tomorrow Later Later Later Later'],
] as const)('by deadline, on a %s', ([, today, sections]) => {
  const midnight = readDay(today)! * day - 3600
  const now = midnight + day / 2
  const deadlines = [now - 1, midnight + day - 1, ...[1, 2, 3, 4, 5].map(days => midnight + days * day)]
  const sectionOf = (deadline: number, isDone = false) => deadlineSection(deadline, isDone, now, dayAt)
  expect(deadlines.map(deadline => sectionOf(deadline)).join(' ')).toBe(sections)
  expect(sectionOf(0)).toBe('Tasks without deadline')
  expect([midnight - 1, midnight].map(deadline => sectionOf(deadline, true))).toEqual(['Done', 'Today'])
})

test('by priority, what waits to be handed out stands apart where somebody hands out', () => {
  const entry = { stateString: 'inDispatch', priority: 'max' } as const
  expect([prioritySection(entry), prioritySection(entry, false)]).toEqual(['Dispatchable', 'Maximum priority'])
})
