import type { Id } from '@api/common.ts'

export interface AjaxConfig {
  params?: Record<string, string | number | boolean | null | undefined>
  /** The quorl that it is about, where that isn't the one for which the app runs. */
  quorlID?: Id
  /** Resolves when the request shall be given up. */
  timeout?: Promise<unknown>
  /** Hears how far a form with files has come, in bytes. */
  progress?: (sent: number, total: number) => void
  /** Arrives even when the page is just being closed. */
  keepalive?: boolean
  /** For how many milliseconds nothing may move on it. */
  patience?: number
  /** It runs by itself, and the busy bar says nothing of it. */
  quiet?: boolean
  /** She has done something, and waits for it, though the busy bar says nothing of it. */
  isHers?: boolean
  /** What the device has will do for the first screen: the server is asked once that is drawn. */
  canWait?: boolean
}

export interface SentRequest {
  method: string
  path: string
  body?: unknown
  config: AjaxConfig
  /** Under one key the server does a thing once, however often it is asked to. */
  key?: string
  /** She has done something, and waits for it. All else may run by itself. */
  isHers?: boolean
  /** By the clock of the page. */
  sentAt?: number
  /** The body as it was first sent: another one would be another wish. */
  json?: string
  /** The session that carried it last. */
  SI?: string | null
}

export interface Reply {
  /** 0 when our server gave no answer. */
  status: number
  /** The body: read from JSON, or the text itself when it is none. */
  readonly data: unknown
  /** The body as it came. */
  text: string
  headers: Headers
  request: SentRequest
}

/** How a request ended that wasn't done. Its answer got lost where the end is unknown: then it may have been done. */
export type End = 'refused' | 'notSent' | 'unknown'

/** A proxy says so when our server gave it no answer. */
export const isUnanswered = (status: number) => [0, 502, 503, 504].includes(status)

/** What a request is rejected with, whether its status says that it failed or its answer says `success: false`. */
export class FailedReply extends Error {
  status: number
  data: unknown
  request: SentRequest
  end: End
  constructor(reply: Pick<Reply, 'status' | 'data' | 'request'>, end?: End) {
    super(`${reply.request.method} ${reply.request.path}: ${reply.status || 'no connection'}`)
    this.end = end ?? (isUnanswered(reply.status) ? 'unknown' : 'refused')
    this.name = 'FailedReply'
    this.status = reply.status
    this.data = reply.data
    this.request = reply.request
  }
}
