import type { Id } from '@api/common.ts'

export interface AjaxConfig {
  params?: Record<string, string | number | boolean | null | undefined>
  /** The hotel that the request concerns, if it isn't the current one. */
  quorlID?: Id
  /** Aborts the request when this promise resolves. */
  abortWhen?: Promise<unknown>
  /** Upload progress, in bytes. */
  progress?: (sent: number, total: number) => void
  /** The request is sent even if the page is being closed. */
  keepalive?: boolean
  /** How long the request may go without progress, in milliseconds. */
  timeoutMs?: number
  /** A background request, which the busy indicator doesn't count. */
  quiet?: boolean
  /** The user triggered this request, although it is `quiet`: a blocking dialog may open for it. */
  isUserInitiated?: boolean
  /** If there is a cached response, the request is delayed until the first page is rendered. */
  canWait?: boolean
}

export interface SentRequest {
  method: string
  path: string
  body?: unknown
  config: AjaxConfig
  /** Idempotency key: the server carries out requests with the same key only once. */
  key?: string
  /** Whether the user triggered the request and waits for it. Otherwise it may run in the background. */
  isUserInitiated?: boolean
  /** When the request was sent, from `performance.now()`. */
  sentAt?: number
  /** The body as it was first sent. A retry must send exactly the same. */
  json?: string
  /** ID of the session that last sent the request. */
  SI?: string | null
}

export interface HttpResponse {
  /** 0 if our server didn't respond. */
  status: number
  /** The body, parsed from JSON, or as text if it isn't JSON. */
  readonly data: unknown
  /** The body as text. */
  text: string
  headers: Headers
  request: SentRequest
}

/**
 * How a failed request ended. If it is `unknown`, only the response may have been lost: the server may have carried out
 * the request.
 */
export type RequestOutcome = 'refused' | 'notSent' | 'unknown'

/** Whether our server didn't respond. A proxy in front of it then returns one of these codes. */
export const isNoResponse = (status: number) => [0, 502, 503, 504].includes(status)

/** The error that requests reject with: for an error status, and for a response with `success: false`. */
export class RequestError extends Error {
  status: number
  data: unknown
  request: SentRequest
  outcome: RequestOutcome
  constructor(response: Pick<HttpResponse, 'status' | 'data' | 'request'>, outcome?: RequestOutcome) {
    super(`${response.request.method} ${response.request.path}: ${response.status || 'no connection'}`)
    this.outcome = outcome ?? (isNoResponse(response.status) ? 'unknown' : 'refused')
    this.name = 'RequestError'
    this.status = response.status
    this.data = response.data
    this.request = response.request
  }
}
