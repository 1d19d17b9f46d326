import { optimisticUpdateOrThrow } from '@/core/requests/optimisticUpdate.ts'
import { errorHandler } from './dialogs/errorHandler.ts'

/**
 * Optimistic update for switches, stars and reactions. Like `optimisticUpdateOrThrow()`, but a dialog shows the error
 * if the server rejects the change.
 */
export function optimisticUpdate<T, Reply>(
  value: { value: T },
  send: (next: T) => Promise<Reply>,
  onAccepted?: (response: Reply) => void,
) {
  const change = optimisticUpdateOrThrow(value, send, onAccepted)
  return (next: T) => change(next).catch(failure => void errorHandler.errorMessage(failure))
}
