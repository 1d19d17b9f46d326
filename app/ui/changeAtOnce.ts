import { shownAtOnce } from '@/core/requests/shownAtOnce.ts'
import { errorHandler } from './dialogs/errorHandler.ts'

/** Every switch, star and reaction: `shownAtOnce`, with a dialog that says why the server refused. */
export function changeAtOnce<T, Reply>(
  value: { value: T },
  send: (next: T) => Promise<Reply>,
  taken?: (reply: Reply) => void,
) {
  const change = shownAtOnce(value, send, taken)
  return (next: T) => change(next).catch(failure => void errorHandler.errorMessage(failure))
}
