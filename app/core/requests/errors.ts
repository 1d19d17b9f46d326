import type { Answer } from '@api/common.ts'
import { lang } from '@/i18n/lang.ts'
import { RequestError } from './request.ts'

export interface Reason {
  key: string
  data?: Record<string, string | number>
}

/** Body of an error response. Some endpoints return the reason in a field of their own. */
type ErrorBody = { [Name in keyof Answer]?: unknown } & { error_msg?: unknown; reason?: unknown; hash?: string }

const statusTexts: Record<number, () => string> = {
  400: () => lang.t('Bad Request', 'errorHandler'),
  401: () => lang.t('Unauthorized', 'errorHandler'),
  403: () => lang.t('Forbidden', 'errorHandler'),
  404: () => lang.t('Not Found', 'errorHandler'),
  408: () => lang.t('Request Timeout', 'errorHandler'),
  500: () => lang.t('Internal Server Error', 'errorHandler'),
}

/** Returns the response body of a failed request, for callers that need more than its reasons. */
export function errorBody<T extends object>(failure: unknown): Partial<T> & ErrorBody {
  const body = failure instanceof RequestError && failure.data
  return typeof body === 'object' && body ? body : {}
}

/** Whether the request never left the device. */
export const isUnsent = (failure: unknown) => failure instanceof RequestError && failure.outcome === 'notSent'

/** Whether our server didn't respond. */
export const isNetworkError = (failure: unknown) => failure instanceof RequestError && failure.outcome !== 'refused'

/** Whether the error is temporary or concerns the session: the same request may succeed later. */
export function isTemporary(failure: unknown): boolean {
  if (!(failure instanceof RequestError)) return false
  if ([401, 408, 429, 507].includes(failure.status)) return true
  return /^(no user|IP not allowed|invalidTicket)/.test(String(errorBody(failure).error))
}

const noAccessKey = 'Read accesss denied'

/**
 * Whether the entry doesn't exist, or the user has no access. The server doesn't say which, so that nobody learns of
 * entries they may not see.
 */
export const isNotAccessible = (failure: unknown) =>
  failure instanceof RequestError && (failure.status === 404 || errorBody(failure).error === noAccessKey)

/** Whether the server's disk is full. Unlike other errors from 500 on, this one has a message for users. */
const isDiskFull = (status: number) => status === 507

/** Returns the server's reasons for rejecting a request. Empty if it gave none, or if it failed itself. */
export function errorReasons(failure: unknown): Reason[] {
  if (typeof failure === 'string') return [{ key: failure }]
  if (failure instanceof RequestError && failure.status >= 500 && !isDiskFull(failure.status)) return []
  const { errors, error, error_msg, reason } = errorBody(failure)
  // Each endpoint uses one of these fields, with a single reason or a list.
  const toList = (field: unknown) => [field || []].flat() as (string | Reason)[]
  const reasons = [errors, error, error_msg, reason].map(toList).find(list => list.length) ?? []
  return reasons.map(reason => (typeof reason === 'string' ? { key: reason } : reason))
}

export const lockedNetworkText = () =>
  lang.t(
    'This area is only accessible from certain networks (IP addresses)! Please try it again from another access point.',
    'admin',
  )

function translateReason({ key, data }: Reason): string {
  if (key === 'IP not allowed') return lockedNetworkText()
  // The server returns this error for deleted entries as well as for those that the user may not read. Since the user
  // has just seen this entry, say that it may have been moved or deleted.
  if (key === noAccessKey) return lang.t('This entry was not found. Maybe it has been moved or deleted.', 'tasks')
  return lang.t(key, 'errorHandler', data)
}

/** Returns the error message for the user. `failure` is a failed request, or a text of the app itself. */
export function errorText(failure: unknown): string {
  if (isUnsent(failure)) return lang.t('No Internet Connection (offline mode)', 'errorHandler')
  if (isNetworkError(failure)) return lang.t('No response yet. Please check your internet connection.', 'errorHandler')

  const reasonsText = errorReasons(failure).map(translateReason).join(' ')
  const statusText = failure instanceof RequestError && statusTexts[failure.status]?.()
  const text =
    reasonsText ||
    statusText ||
    lang.t('Sorry, an unexpected error occured. Please try again or inform the support team.', 'errorHandler')
  const { hash } = errorBody(failure)
  return hash ? `${text} Hash: ${hash}` : text
}
