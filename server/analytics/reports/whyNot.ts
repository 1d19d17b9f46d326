import { Refusal } from '../../core/refusal.ts'

/** She has left, or may no longer see what a report is about. */
export class NotHers extends Error {}

/** Why there is no report, in words for people; nothing for what only the log understands. */
export interface WhyNot {
  reason: string
  /** What it is about isn't there any more, or not for her. */
  isOver: boolean
}

export function whyNot(err: unknown): WhyNot | undefined {
  if (err instanceof NotHers) return { reason: err.message, isOver: true }
  if (!(err instanceof Refusal)) return undefined
  return { reason: err.message, isOver: [403, 404].includes(err.statusCode) }
}
