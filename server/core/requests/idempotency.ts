import type { FastifyInstance, FastifyRequest } from 'fastify'
import { createHash } from 'node:crypto'
import { types } from 'node:util'
import type { Answer } from '../../../api/common.ts'
import { secondsPerDay, unixNow } from '../time/time.ts'
import { HttpError } from '../httpError.ts'

/** Responses to requests with an idempotency key, for retries after a response got lost. */
export const answeredRequestsTable = `
  CREATE TABLE answeredRequests (
    userID INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    path TEXT NOT NULL,
    requestKey TEXT NOT NULL,
    answer TEXT NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY (userID, path, requestKey)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX answeredRequestsByTime ON answeredRequests (time);
`

const keepSeconds = 30 * secondsPerDay
const maxKeyLength = 100

/** Returns the idempotency key of a request. A request without a key is always carried out. */
export function idempotencyKeyOf({ headers }: FastifyRequest): string | undefined {
  const key = headers['x-request-key']
  if (key !== undefined && (typeof key !== 'string' || !key || key.length > maxKeyLength)) {
    throw new HttpError(400, 'validationFailure')
  }
  return key
}

/**
 * Hashes the idempotency key with the input: a form that is open in two windows sends different input with the same
 * key, and neither may get lost.
 */
const inputHash = (key: string, { body, query }: FastifyRequest) =>
  createHash('sha256')
    .update(`${key} ${JSON.stringify(body ?? query)}`)
    .digest('base64url')

const pathOf = ({ url }: FastifyRequest) => url.split('?')[0] ?? ''

/** The stored response, if this request is a retry. */
function storedResponse<A extends Answer>(request: FastifyRequest): A | undefined {
  const key = idempotencyKeyOf(request)
  if (!key || !request.session) return undefined
  const stored = request.server.db.get<{ answer: string }>(
    'SELECT answer FROM answeredRequests WHERE userID = ? AND path = ? AND requestKey = ?',
    request.session.userID,
    pathOf(request),
    inputHash(key, request),
  )
  return stored && (JSON.parse(stored.answer) as A)
}

/**
 * Runs a function only once for each idempotency key. The response is stored in the same transaction as the changes.
 * Errors aren't stored, so a retry can succeed; nor are responses to requests that changed nothing.
 */
export function runIdempotent<A extends Answer>(request: FastifyRequest, run: () => A): A {
  const key = idempotencyKeyOf(request)
  if (!key || !request.session) return run()
  const { db } = request.server
  const countChanges = () => db.get<{ count: number }>('SELECT total_changes() AS count')!.count
  return db.transaction(() => {
    const stored = storedResponse<A>(request)
    if (stored) return stored
    const countBefore = countChanges()
    const answer = run()
    const hasChangedData = answer.success !== false && countChanges() !== countBefore
    if (hasChangedData) storeResponse(request, key, answer)
    return answer
  })
}

function storeResponse(request: FastifyRequest, key: string, answer: Answer) {
  const { db } = request.server
  const { userID } = request.session!
  const time = unixNow()
  db.run('DELETE FROM answeredRequests WHERE time < ?', time - keepSeconds)
  db.run(
    'INSERT OR IGNORE INTO answeredRequests VALUES (?, ?, ?, ?, ?)',
    userID,
    pathOf(request),
    inputHash(key, request),
    JSON.stringify(answer),
    time,
  )
}

/** Async requests in progress, by user, path and key. */
const inProgress = new Map<string, Promise<Answer>>()

/** Like `runIdempotent()`, for async routes: a retry can arrive while the first request is still in progress. */
async function runAsyncIdempotent(request: FastifyRequest, run: () => Promise<Answer>): Promise<Answer> {
  const key = idempotencyKeyOf(request)
  if (!key || !request.session) return run()
  const requestID = [request.session.userID, pathOf(request), inputHash(key, request)].join(' ')
  const firstResponse = storedResponse(request) ?? inProgress.get(requestID)
  if (firstResponse) return firstResponse
  const pendingAnswer = run()
  inProgress.set(requestID, pendingAnswer)
  try {
    const answer = await pendingAnswer
    // Routes that send a file have no JSON response to store.
    if (answer?.success === true) storeResponse(request, key, answer)
    return answer
  } finally {
    inProgress.delete(requestID)
  }
}

/**
 * Makes all routes idempotent. If an async route must not write twice even when the server is killed right after
 * writing, it calls `runIdempotent()` for the writing part itself.
 */
export function makeRoutesIdempotent(app: FastifyInstance) {
  app.addHook('onRoute', route => {
    const { handler } = route
    const mayChange = route.method === 'POST' || route.config?.changes
    if (!mayChange || route.config?.isPublic) return
    const isAsync = types.isAsyncFunction(handler)
    const runOnce = isAsync ? runAsyncIdempotent : runIdempotent
    route.handler = function (request, reply) {
      return runOnce(request, () => {
        const answer = handler.call(this, request, reply) as Answer & Promise<Answer>
        // An asynchronous response can't be stored within this transaction, so the route has to be declared as async.
        if (!isAsync && types.isPromise(answer)) throw new TypeError(`The route ${route.url} waits, and isn't async`)
        return answer
      })
    }
  })
}
