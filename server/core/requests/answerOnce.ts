import type { FastifyInstance, FastifyRequest } from 'fastify'
import { createHash } from 'node:crypto'
import { types } from 'node:util'
import type { Answer } from '../../../api/common.ts'
import { day, unixNow } from '../time/time.ts'
import { Refusal } from '../refusal.ts'

/** What was made by requests that carry a key, for those that come again since their answer got lost. */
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

const keptFor = 30 * day
const longestKey = 100

/** What tells a repetition from a second wish; nothing for a request that is carried out each time. */
export function requestKeyOf({ headers }: FastifyRequest): string | undefined {
  const key = headers['x-request-key']
  if (key !== undefined && (typeof key !== 'string' || !key || key.length > longestKey)) {
    throw new Refusal(400, 'validationFailure')
  }
  return key
}

/** Whoever has one form open in two windows sends two things under one key, and neither may get lost. */
const nameOf = (key: string, { body, query }: FastifyRequest) =>
  createHash('sha256')
    .update(`${key} ${JSON.stringify(body ?? query)}`)
    .digest('base64url')

const pathOf = ({ url }: FastifyRequest) => url.split('?')[0] ?? ''

/** What a request was answered that comes again. */
function formerAnswer<A extends Answer>(request: FastifyRequest): A | undefined {
  const key = requestKeyOf(request)
  if (!key || !request.session) return undefined
  const former = request.server.db.get<{ answer: string }>(
    'SELECT answer FROM answeredRequests WHERE userID = ? AND path = ? AND requestKey = ?',
    request.session.userID,
    pathOf(request),
    nameOf(key, request),
  )
  return former && (JSON.parse(former.answer) as A)
}

/**
 * Carries a request out once, however often it comes: what `make` writes is kept together with the answer, or not at
 * all. A refusal isn't kept, so the next attempt has its own chance; nor is the answer of one that has changed nothing.
 */
export function answerOnce<A extends Answer>(request: FastifyRequest, make: () => A): A {
  const key = requestKeyOf(request)
  if (!key || !request.session) return make()
  const { db } = request.server
  const changes = () => db.get<{ count: number }>('SELECT total_changes() AS count')!.count
  return db.transaction(() => {
    const former = formerAnswer<A>(request)
    if (former) return former
    const before = changes()
    const answer = make()
    if (answer.success === false || changes() === before) return answer
    keepAnswer(request, key, answer)
    return answer
  })
}

function keepAnswer(request: FastifyRequest, key: string, answer: Answer) {
  const { db } = request.server
  const { userID } = request.session!
  const time = unixNow()
  db.run('DELETE FROM answeredRequests WHERE time < ?', time - keptFor)
  db.run(
    'INSERT OR IGNORE INTO answeredRequests VALUES (?, ?, ?, ?, ?)',
    userID,
    pathOf(request),
    nameOf(key, request),
    JSON.stringify(answer),
    time,
  )
}

/** Those that wait for something, by what tells them apart. */
const underWay = new Map<string, Promise<Answer>>()

/** The same for what takes longer: it may come again while the first one is still at it. */
async function answerInTimeOnce(request: FastifyRequest, make: () => Promise<Answer>): Promise<Answer> {
  const key = requestKeyOf(request)
  if (!key || !request.session) return make()
  const name = [request.session.userID, pathOf(request), nameOf(key, request)].join(' ')
  const former = formerAnswer(request) ?? underWay.get(name)
  if (former) return former
  const making = make()
  underWay.set(name, making)
  try {
    const answer = await making
    // Files are sent, and not answered.
    if (answer?.success === true) keepAnswer(request, key, answer)
    return answer
  } finally {
    underWay.delete(name)
  }
}

/**
 * Holds for every route. One that has to wait for something calls `answerOnce` when it writes, where a server that is
 * killed just then must not do it twice.
 */
export function answerRepetitions(app: FastifyInstance) {
  app.addHook('onRoute', route => {
    const { handler } = route
    const mayChange = route.method === 'POST' || route.config?.changes
    if (!mayChange || route.config?.isPublic) return
    const isAsync = types.isAsyncFunction(handler)
    const once = isAsync ? answerInTimeOnce : answerOnce
    route.handler = function (request, reply) {
      return once(request, () => {
        const answer = handler.call(this, request, reply) as Answer & Promise<Answer>
        // Nothing of it would be there to be kept.
        if (!isAsync && types.isPromise(answer)) throw new TypeError(`The route ${route.url} waits, and isn't async`)
        return answer
      })
    }
  })
}
