import { Refusal } from '../../core/refusal.ts'

/** The creator of a report has left, or may no longer see what it is about. */
export class NotHers extends Error {}

/** Why a report failed, as a text for users. */
export interface ExplainedError {
  reason: string
  /** What it is about no longer exists, or its creator has no access to it. */
  isOver: boolean
}

export function whyNot(err: unknown): ExplainedError | undefined {
  if (err instanceof NotHers) return { reason: err.message, isOver: true }
  if (!(err instanceof Refusal)) return undefined
  return { reason: err.message, isOver: [403, 404].includes(err.statusCode) }
}
