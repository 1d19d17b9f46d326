import { readDay, type Day } from '../../api/days.ts'
import { Refusal } from '../core/refusal.ts'

/** A day as requests name it. */
export function requireDay(text: string): Day {
  const day = readDay(text)
  if (day === undefined) throw new Refusal(400, 'Please enter a valid date')
  return day
}
