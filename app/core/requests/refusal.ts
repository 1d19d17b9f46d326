import type { Answer } from '@api/common.ts'
import { lang } from '@/i18n/lang.ts'
import { FailedReply } from './reply.ts'

export interface Reason {
  key: string
  data?: Record<string, string | number>
}

/** What a refusal may hold. Some answers have their reason under a name of its own. */
type Refused = { [Name in keyof Answer]?: unknown } & { error_msg?: unknown; reason?: unknown; hash?: string }

const statusTexts: Record<number, () => string> = {
  400: () => lang.t('Bad Request', 'errorHandler'),
  401: () => lang.t('Unauthorized', 'errorHandler'),
  403: () => lang.t('Forbidden', 'errorHandler'),
  404: () => lang.t('Not Found', 'errorHandler'),
  408: () => lang.t('Request Timeout', 'errorHandler'),
  500: () => lang.t('Internal Server Error', 'errorHandler'),
}

/** What came back with a failure, for the few that show or do something about more than its reasons. */
export function answerOf<T extends object>(failure: unknown): Partial<T> & Refused {
  const answer = failure instanceof FailedReply && failure.data
  return typeof answer === 'object' && answer ? answer : {}
}

/** It never left the device. */
export const isUnsent = (failure: unknown) => failure instanceof FailedReply && failure.end === 'notSent'

/** Our server gave no answer. */
export const isOffline = (failure: unknown) => failure instanceof FailedReply && failure.end !== 'refused'

/** It is about the session or the moment, not about what was sent. */
export const isPassing = (failure: unknown) =>
  failure instanceof FailedReply &&
  ([401, 408, 429, 507].includes(failure.status) ||
    /^(no user|IP not allowed|invalidTicket)/.test(String(answerOf(failure).error)))

const unreadable = 'Read accesss denied'

/** What it is about is no longer there, or not for her: nobody is told which of the two. */
export const isGoneFor = (failure: unknown) =>
  failure instanceof FailedReply && (failure.status === 404 || answerOf(failure).error === unreadable)

/** The server's disk is full: it says so itself. */
const isFull = (status: number) => status === 507

/** Why the server refused, in its own words; nothing where it gave none, or fell over the request itself. */
export function reasonsOf(failure: unknown): Reason[] {
  if (typeof failure === 'string') return [{ key: failure }]
  if (failure instanceof FailedReply && failure.status >= 500 && !isFull(failure.status)) return []
  const { errors, error, error_msg, reason } = answerOf(failure)
  const [reasons = []] = [errors, error, error_msg, reason].map(one => [one || []].flat()).filter(list => list.length)
  return (reasons as (string | Reason)[]).map(one => (typeof one === 'string' ? { key: one } : one))
}

export const lockedNetworkText = () =>
  lang.t(
    'This area is only accessible from certain networks (IP addresses)! Please try it again from another access point.',
    'admin',
  )

function spoken({ key, data }: Reason): string {
  if (key === 'IP not allowed') return lockedNetworkText()
  // Nobody is told whether what she may not see is there, but this she has just seen.
  if (key === unreadable) return lang.t('This entry was not found. Maybe it has been moved or deleted.', 'tasks')
  return lang.t(key, 'errorHandler', data)
}

/** Why something failed, in words for whoever wanted it: what was thrown is a failed reply, or a text of the app's own. */
export function failureText(failure: unknown): string {
  if (isOffline(failure)) {
    return isUnsent(failure)
      ? lang.t('No Internet Connection (offline mode)', 'errorHandler')
      : lang.t('No answer yet. Please check your internet connection.', 'errorHandler')
  }
  const said = reasonsOf(failure).map(spoken)
  const text =
    said.join(' ') ||
    (failure instanceof FailedReply && statusTexts[failure.status]?.()) ||
    lang.t('Sorry, an unexpected error occured. Please try again or inform the support team.', 'errorHandler')
  const { hash } = answerOf(failure)
  return hash ? `${text} Hash: ${hash}` : text
}
