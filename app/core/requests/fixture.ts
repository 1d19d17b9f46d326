import { RequestError } from './request.ts'

/** Creates the error that a failed request rejects with. */
export const failed = (status: number, data?: unknown) =>
  new RequestError({ status, data, request: { method: 'POST', path: 'x', config: {} } })
