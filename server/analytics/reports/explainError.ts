import { HttpError } from '../../core/httpError.ts'

/** Thrown if the creator of a report has left, or has lost access to its data. */
export class NoAccessError extends Error {}

/** Why a report failed, as a text for users. */
export interface ExplainedError {
  reason: string
  /** Whether the report is pointless from now on: its subject no longer exists, or its creator has no access to it. */
  isOver: boolean
}

export function explainError(err: unknown): ExplainedError | undefined {
  if (err instanceof NoAccessError) return { reason: err.message, isOver: true }
  if (!(err instanceof HttpError)) return undefined
  return { reason: err.message, isOver: [403, 404].includes(err.statusCode) }
}
