import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { channel } from 'node:diagnostics_channel'
import { setTimeout } from 'node:timers/promises'

/** A request that a test has sent to an existing route. */
export interface SentRequest {
  method: string
  /** For example "/news/change/:ID". */
  route: string
  headers: Record<string, string>
  params: object
  query: object
  body: unknown
  /** The JSON schemas of the route. */
  schema: { querystring?: unknown; body?: unknown }
  /** Whether the route needs no session. */
  isPublic: boolean
}

interface Handled {
  request: FastifyRequest
  reply: FastifyReply
  route: { url: string }
}

/** Records all requests to this server. The returned function stops the recording, and returns the requests. */
export function recordRequests(app: FastifyInstance) {
  const recorded: { reply: FastifyReply; request: SentRequest }[] = []
  const handlerStart = channel('tracing:fastify.request.handler:start')

  function record(message: unknown) {
    const { request, reply, route } = message as Handled
    const headers = { ...request.headers } as Record<string, string>
    delete headers['content-length']
    // Uploads are read by the route itself, so they can't be recorded here.
    if (request.server.db !== app.db || headers['content-type']?.startsWith('multipart')) return
    const { params, query, body } = request
    const content = structuredClone({ params: { ...(params as object) }, query: { ...(query as object) }, body })
    const { schema = {}, config } = request.routeOptions
    const about = { method: request.method, route: route.url, schema, isPublic: !!config.isPublic }
    recorded.push({ reply, request: { ...about, headers, ...content } })
  }
  handlerStart.subscribe(record)

  return (): SentRequest[] => {
    handlerStart.unsubscribe(record)
    // Some tests break their server on purpose: leave these out.
    return recorded.some(({ reply }) => reply.statusCode === 500) ? [] : recorded.map(({ request }) => request)
  }
}

const asText = (value: unknown) => (typeof value === 'string' ? value : (JSON.stringify(value) ?? ''))

/** Returns the fields for a query or an HTML form. A list becomes several fields with the same name. */
function asPairs(fields: object): string[][] {
  const pairs: string[][] = []
  for (const [key, value] of Object.entries(fields)) {
    for (const item of [value].flat()) pairs.push([key, asText(item)])
  }
  return pairs
}

/** Timeout in milliseconds. No response takes that long, even while eight other tests are running. */
const responseTimeoutMs = 30_000

/** Sends a recorded request again. */
export async function send(app: FastifyInstance, { method, route, headers, params, query, body }: SentRequest) {
  const path = route.replace(/:(\w+)(\(.*?\))?|\*/g, (_part, name = '*') =>
    encodeURIComponent(asText((params as Record<string, unknown>)[name]).toWellFormed()),
  )
  const isForm = headers['content-type']?.startsWith('application/x-www-form-urlencoded')
  const payload = isForm ? String(new URLSearchParams(asPairs(body ?? {}))) : JSON.stringify(body)
  const url = `${path}?${new URLSearchParams(asPairs(query))}`
  const answer = await Promise.race([
    app.inject({ method: method as 'GET', url, headers, ...(payload !== undefined && { payload }) }),
    setTimeout(responseTimeoutMs, undefined, { ref: false }),
  ])
  if (!answer) throw new Error(`${method} ${url.slice(0, 300)} got no response to ${payload?.slice(0, 300)}`)
  return answer
}

export type Fields = Record<string, unknown>

function replaceFields(value: unknown, fields: Fields): unknown {
  if (Array.isArray(value)) return value.map(item => replaceFields(item, fields))
  if (typeof value !== 'object' || value === null) return value
  const newEntries = Object.entries(value).map(([key, field]) => [
    key,
    key in fields ? fields[key] : replaceFields(field, fields),
  ])
  return Object.fromEntries(newEntries)
}

/** Returns the request with these values in all fields of the same name. */
export function withFields(request: SentRequest, fields: Fields): SentRequest {
  const { params, query, body } = request
  return {
    ...request,
    ...(replaceFields({ params, query, body }, fields) as Pick<SentRequest, 'params' | 'query' | 'body'>),
  }
}

/** Runs `work`, and undoes its changes in the database. */
export async function withRollback<T>(app: FastifyInstance, work: () => Promise<T>): Promise<T> {
  app.db.run('BEGIN')
  try {
    return await work()
  } finally {
    app.db.run('ROLLBACK')
    app.responseCache.clear()
  }
}

/** Returns how many rows have changed since the database was opened. */
export const countChanges = ({ db }: FastifyInstance): number =>
  db.get<{ count: number }>('SELECT total_changes() AS count')!.count
