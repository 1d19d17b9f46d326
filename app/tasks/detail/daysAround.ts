import type { RepeatRef } from '@api/tasks.ts'

/** The nearest days on both sides, in their order. */
export function daysAround(repeats: RepeatRef[], deadline: number, count = 5): RepeatRef[] {
  const sorted = [...repeats].sort((a, b) => a.deadline - b.deadline)
  const before = sorted.filter(day => day.deadline < deadline)
  const after = sorted.filter(day => day.deadline >= deadline)
  return [...before.slice(-count), ...after.slice(0, count)]
}
