import type { ErrorReport } from '@api/account/session.ts'
import { ajax } from './requests/ajax.ts'

/** Sends an error to the server, without waiting for the response. */
export function report(error: Error | string, tag: string, extra?: unknown) {
  const { stack, message } = error instanceof Error ? error : new Error(error)
  const info = JSON.stringify(stack) + (extra === undefined ? '' : JSON.stringify(extra))
  const body: ErrorReport = { text: tag, info, description: message }
  ajax('error/post', { quiet: true })
    .post(body)
    .catch(() => undefined)
}
