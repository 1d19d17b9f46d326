import type { RepeatRef } from '@api/tasks/tasks.ts'

/** A link to another occurrence of a series. Appointments have no status. */
export type OccurrenceLink = Pick<RepeatRef, 'taskID' | 'dayID' | 'deadline'> & Partial<Pick<RepeatRef, 'stateString'>>

/** Returns the nearest occurrences of a series before and after `deadline`, in the order of their dates. */
export function nearestOccurrences(repeats: OccurrenceLink[], deadline: number, count = 5): OccurrenceLink[] {
  const sorted = [...repeats].sort((a, b) => a.deadline - b.deadline)
  const before = sorted.filter(occurrence => occurrence.deadline < deadline)
  const after = sorted.filter(occurrence => occurrence.deadline >= deadline)
  return [...before.slice(-count), ...after.slice(0, count)]
}
