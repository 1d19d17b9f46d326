import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { channel } from 'node:diagnostics_channel'
import { setTimeout } from 'node:timers/promises'

/** A request that a test has sent, and a route has taken. */
export interface SentRequest {
  method: string
  /** "/news/change/:ID" */
  route: string
  headers: Record<string, string>
  params: object
  query: object
  body: unknown
  /** What the route says of query and body. */
  schema: { querystring?: unknown; body?: unknown }
  /** The route asks for no session. */
  isPublic: boolean
}

interface Handled {
  request: FastifyRequest
  reply: FastifyReply
  route: { url: string }
}

/** Keeps what is sent to this server until it is asked for. */
export function recordRequests(app: FastifyInstance) {
  const sent: { reply: FastifyReply; request: SentRequest }[] = []
  const taken = channel('tracing:fastify.request.handler:start')

  function keep(message: unknown) {
    const { request, reply, route } = message as Handled
    const headers = { ...request.headers } as Record<string, string>
    delete headers['content-length']
    // Files come in parts that the route reads by itself.
    if (request.server.db !== app.db || headers['content-type']?.startsWith('multipart')) return
    const { params, query, body } = request
    const content = structuredClone({ params: { ...(params as object) }, query: { ...(query as object) }, body })
    const { schema = {}, config } = request.routeOptions
    const about = { method: request.method, route: route.url, schema, isPublic: !!config.isPublic }
    sent.push({ reply, request: { ...about, headers, ...content } })
  }
  taken.subscribe(keep)

  return (): SentRequest[] => {
    taken.unsubscribe(keep)
    // Some tests break their server on purpose.
    return sent.some(({ reply }) => reply.statusCode === 500) ? [] : sent.map(({ request }) => request)
  }
}

const asText = (value: unknown) => (typeof value === 'string' ? value : (JSON.stringify(value) ?? ''))

const asPairs = (fields: object) =>
  Object.entries(fields).flatMap(([key, value]) => [value].flat().map(one => [key, asText(one)]))

/** No answer takes that long, not even where eight other tests are running. */
const patience = 30_000

/** Sends it once more. */
export async function send(app: FastifyInstance, { method, route, headers, params, query, body }: SentRequest) {
  const path = route.replace(/:(\w+)(\(.*?\))?|\*/g, (_part, name = '*') =>
    encodeURIComponent(asText((params as Record<string, unknown>)[name]).toWellFormed()),
  )
  const isForm = headers['content-type']?.startsWith('application/x-www-form-urlencoded')
  const payload = isForm ? String(new URLSearchParams(asPairs(body ?? {}))) : JSON.stringify(body)
  const url = `${path}?${new URLSearchParams(asPairs(query))}`
  const answer = await Promise.race([
    app.inject({ method: method as 'GET', url, headers, ...(payload !== undefined && { payload }) }),
    setTimeout(patience, undefined, { ref: false }),
  ])
  if (!answer) throw new Error(`${method} ${url.slice(0, 300)} gives no answer to ${payload?.slice(0, 300)}`)
  return answer
}

export type Fields = Record<string, unknown>

function replaced(value: unknown, fields: Fields): unknown {
  if (Array.isArray(value)) return value.map(one => replaced(one, fields))
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value).map(([key, one]) => [key, key in fields ? fields[key] : replaced(one, fields)]),
  )
}

/** The same request with these values in all fields of their names. */
export function withFields(request: SentRequest, fields: Fields): SentRequest {
  const { params, query, body } = request
  return {
    ...request,
    ...(replaced({ params, query, body }, fields) as Pick<SentRequest, 'params' | 'query' | 'body'>),
  }
}

/** Does something of which the database keeps nothing. */
export async function takenBack<T>(app: FastifyInstance, work: () => Promise<T>): Promise<T> {
  app.db.run('BEGIN')
  try {
    return await work()
  } finally {
    app.db.run('ROLLBACK')
    app.readyAnswers.clear()
  }
}

/** Grows with every change in the database. */
export const changesSoFar = ({ db }: FastifyInstance): number =>
  db.get<{ count: number }>('SELECT total_changes() AS count')!.count
