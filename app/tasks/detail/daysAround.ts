import type { RepeatRef } from '@api/tasks/tasks.ts'

/** Appointments have no state. */
export type DayOfSeries = Pick<RepeatRef, 'taskID' | 'dayID' | 'deadline'> & Partial<Pick<RepeatRef, 'stateString'>>

/** The nearest days on both sides, in their order. */
export function daysAround(repeats: DayOfSeries[], deadline: number, count = 5): DayOfSeries[] {
  const sorted = [...repeats].sort((a, b) => a.deadline - b.deadline)
  const before = sorted.filter(day => day.deadline < deadline)
  const after = sorted.filter(day => day.deadline >= deadline)
  return [...before.slice(-count), ...after.slice(0, count)]
}
