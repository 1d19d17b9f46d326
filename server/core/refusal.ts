import type { FastifyError, FastifyInstance } from 'fastify'
import { randomBytes } from 'node:crypto'
import { cannotWrite } from './data/cannotWrite.ts'

/** Thrown anywhere in a route, it becomes the answer {success: false, error} with this status, and `more` beside it. */
export class Refusal extends Error {
  statusCode: number
  more: object
  constructor(statusCode: number, error: string, more: object = {}) {
    super(error)
    this.statusCode = statusCode
    this.more = more
  }
}

/** The words under which a form reacts to a refusal. */
export const refuseForm = (error: string, more: object = {}) => new Refusal(400, error, { errors: [error], ...more })

/** For whoever decides about something, or sends its form back, as it was before others changed it. */
export const outdated = () => new Refusal(409, 'This has changed since you read it. Please read it again.')

export function answerFailures(app: FastifyInstance) {
  app.setNotFoundHandler((_request, reply) =>
    // Whoever looked for a file has named its type already.
    reply.code(404).type('application/json; charset=utf-8').send({ success: false, error: 'Not Found' }),
  )

  app.setErrorHandler<FastifyError>((error, request, reply) => {
    const { statusCode = 500 } = error
    if (statusCode < 500) {
      if (statusCode === 403) {
        const { method, routeOptions, session, ip } = request
        request.log.warn({ userID: session?.userID, address: ip }, `${method} ${routeOptions.url} was refused`)
      }
      const more = error instanceof Refusal ? error.more : {}
      return reply.code(statusCode).send({ success: false, error: error.message, ...more })
    }
    if (cannotWrite(error)) {
      request.log.error({ err: error }, `Nothing can be written to ${app.settings.dataDir}`)
      const refusal = {
        success: false,
        error:
          'Nothing can be saved at the moment: the server cannot write to its disk. Please tell whoever looks after it.',
      }
      return reply.code(507).send(refusal)
    }
    // People read this id out to whoever looks into the log.
    const hash = randomBytes(4).toString('hex')
    request.log.error({ err: error }, `${request.method} ${request.routeOptions.url} failed, error id ${hash}`)
    return reply.code(500).send({ success: false, error: 'Internal Server Error', hash })
  })
}
