import type { FastifyError, FastifyInstance } from 'fastify'
import { randomBytes } from 'node:crypto'
import { isWriteError } from './data/isWriteError.ts'

/** An error with an HTTP status. Thrown in a route, it becomes the response `{ success: false, error, ...more }`. */
export class HttpError extends Error {
  statusCode: number
  more: object
  constructor(statusCode: number, error: string, more: object = {}) {
    super(error)
    this.statusCode = statusCode
    this.more = more
  }
}

/** Error for a submitted form: the app's forms show the texts in `errors`. */
export const formError = (error: string, more: object = {}) => new HttpError(400, error, { errors: [error], ...more })

/** Edit conflict: the user edited or decided on a version that others have changed since. */
export const outdatedVersionError = () =>
  new HttpError(409, 'This has changed since you read it. Please read it again.')

export function handleErrors(app: FastifyInstance) {
  app.setNotFoundHandler((_request, reply) =>
    // A route for files may have set another content type already.
    reply.code(404).type('application/json; charset=utf-8').send({ success: false, error: 'Not Found' }),
  )

  app.setErrorHandler<FastifyError>((error, request, reply) => {
    const { statusCode = 500 } = error
    if (statusCode < 500) {
      if (statusCode === 403) {
        const { method, routeOptions, session, ip } = request
        request.log.warn({ userID: session?.userID, address: ip }, `${method} ${routeOptions.url} was refused`)
      }
      const more = error instanceof HttpError ? error.more : {}
      return reply.code(statusCode).send({ success: false, error: error.message, ...more })
    }
    if (isWriteError(error)) {
      request.log.error({ err: error }, `Nothing can be written to ${app.settings.dataDir}`)
      const refusal = {
        success: false,
        error:
          'Nothing can be saved right now because the server can’t write to its disk. Please tell the person who manages the server.',
      }
      return reply.code(507).send(refusal)
    }
    // Users read this ID out to the administrator, who finds the error in the log by it.
    const hash = randomBytes(4).toString('hex')
    request.log.error({ err: error }, `${request.method} ${request.routeOptions.url} failed, error id ${hash}`)
    return reply.code(500).send({ success: false, error: 'Internal Server Error', hash })
  })
}
