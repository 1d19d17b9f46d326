import { FailedReply } from './reply.ts'

/** What a request is rejected with. */
export const failed = (status: number, data?: unknown) =>
  new FailedReply({ status, data, request: { method: 'POST', path: 'x', config: {} } })
