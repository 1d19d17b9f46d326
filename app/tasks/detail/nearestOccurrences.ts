import type { RepeatRef } from '@api/tasks/tasks.ts'

/** An occurrence. Appointments have no status. */
export type OccurrenceLink = Pick<RepeatRef, 'taskID' | 'dayID' | 'deadline'> & Partial<Pick<RepeatRef, 'stateString'>>

/** Returns the nearest occurrences before and after this one, in their order. */
export function nearestOccurrences(repeats: OccurrenceLink[], deadline: number, count = 5): OccurrenceLink[] {
  const sorted = [...repeats].sort((a, b) => a.deadline - b.deadline)
  const before = sorted.filter(day => day.deadline < deadline)
  const after = sorted.filter(day => day.deadline >= deadline)
  return [...before.slice(-count), ...after.slice(0, count)]
}
