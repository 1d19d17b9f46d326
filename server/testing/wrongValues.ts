import type { FastifyInstance, FastifyRequest } from 'fastify'
import { subscribe } from 'node:diagnostics_channel'
import { changesSoFar, send, takenBack, withFields, type Fields, type SentRequest } from './sentRequests.ts'

const nested = (depth: number, wrap: (inner: unknown) => unknown): unknown =>
  depth ? wrap(nested(depth - 1, wrap)) : 'x'

const wrongValues: unknown[] = [
  undefined,
  null,
  '',
  'constructor',
  '__proto__',
  'toString',
  // Half of a sign, as it is left where a text was cut.
  '\ud83d',
  'x'.repeat(100_000),
  '<b>'.repeat(5000),
  '9'.repeat(15),
  '31.12.2030 999999999999999:00',
  1e17,
  1e300,
  -1,
  0.5,
  true,
  [],
  [null],
  ['constructor'],
  {},
  { constructor: 'x', toString: 'x' },
  nested(20, inner => ({ a: inner })),
  nested(50, inner => [inner]),
]

type Path = string[]

/** As far as it tells of fields. */
interface Schema {
  properties?: Record<string, Schema>
  items?: Schema
  anyOf?: Schema[]
  then?: Schema
  else?: Schema
}

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

/** Some texts are JSON, which the server reads. */
function parsed(value: unknown): unknown {
  if (typeof value !== 'string' || !/^[[{]/.test(value)) return undefined
  try {
    return JSON.parse(value)
  } catch {
    return undefined
  }
}

/** The way to each field that was sent, and to each that could have been. The first one is the whole. */
function fieldsOf(value: unknown, { anyOf = [], then, else: otherwise, ...rest }: Schema = {}): Path[] {
  const { properties = {}, items }: Schema = Object.assign({}, ...anyOf, otherwise, then, rest)
  const content = parsed(value) ?? value
  const fields = Array.isArray(content)
    ? content.slice(0, 1).map(item => ['0', item, items] as const)
    : Object.keys({ ...properties, ...(isObject(content) && content) }).map(
        key => [key, isObject(content) ? content[key] : undefined, properties[key]] as const,
      )
  return [[], ...fields.flatMap(([key, field, schema]) => fieldsOf(field, schema).map(path => [key, ...path]))]
}

function withValue(whole: unknown, path: Path, value: unknown): unknown {
  const [key, ...rest] = path
  if (key === undefined) return value
  const content = parsed(whole)
  if (content) return JSON.stringify(withValue(content, path, value))
  if (Array.isArray(whole)) return whole.with(Number(key), withValue(whole[Number(key)], rest, value))
  const fields = isObject(whole) ? whole : {}
  return { ...fields, [key]: withValue(fields[key], rest, value) }
}

/** Those that only read, one of each route: they change no more than that somebody has read it. */
async function readersAmong(app: FastifyInstance, requests: SentRequest[]): Promise<SentRequest[]> {
  const readers: SentRequest[] = []
  for (const request of new Map(requests.map(one => [one.route, one])).values()) {
    const isReader = await takenBack(app, async () => {
      await send(app, request)
      const count = changesSoFar(app)
      const { statusCode, headers } = await send(app, request)
      return statusCode === 200 && changesSoFar(app) <= count + 1 && String(headers['content-type']).includes('json')
    })
    if (isReader) readers.push(request)
  }
  return readers
}

const errors = new WeakMap<object, Error>()
subscribe('tracing:fastify.request.handler:error', message => {
  const { request, error } = message as { request: FastifyRequest; error: Error }
  errors.set(request.raw, error)
})

/** What the server did not expect. */
function failureOf({ method, route }: SentRequest, answer: Awaited<ReturnType<typeof send>>): string | undefined {
  if (answer.statusCode !== 500) return undefined
  const [message, place] = errors.get(answer.raw.req)?.stack?.split('\n') ?? [answer.body]
  return `${method} ${route} fails: ${message} ${place?.trim()}`
}

/** The entry that an answer tells of. */
function namedIn(answer: unknown): Fields {
  if (!isObject(answer)) return {}
  const { ID, taskID, dayID } = answer
  if (taskID !== undefined) return { taskID, dayID }
  return ID === undefined ? Object.assign({}, ...Object.values(answer).map(namedIn)) : { ID }
}

/** Each field has its turn once in a file of tests. */
const tried = new Set<string>()

/** Sends each request with wrong values in every field. None may fail, nor leave behind what makes others fail. */
export async function tryWrongValues(app: FastifyInstance, requests: SentRequest[]): Promise<string[]> {
  const complaints: string[] = []
  const readers = await readersAmong(app, requests)

  async function tryField(request: SentRequest, part: 'params' | 'query' | 'body', path: Path) {
    const field = `${request.method} ${request.route} ${[part, ...path].join('.')}`
    if (tried.has(field)) return
    tried.add(field)
    for (const value of wrongValues) {
      const failure = await takenBack(app, async () => {
        const count = changesSoFar(app)
        const answer = await send(app, { ...request, [part]: withValue(request[part], path, value) })
        if (answer.statusCode !== 200 || changesSoFar(app) === count) return failureOf(request, answer)
        app.readyAnswers.clear()
        const written = String(answer.headers['content-type']).includes('json') ? namedIn(answer.json()) : {}
        for (const reader of readers) {
          const later = failureOf(reader, await send(app, withFields(reader, written)))
          if (later) return `afterwards ${later}`
        }
      })
      if (failure) complaints.push(`${field} = ${JSON.stringify(value)?.slice(0, 40)}: ${failure}`)
    }
  }

  for (const request of requests) {
    const { params, query, body, schema } = request
    for (const path of fieldsOf(params).slice(1)) await tryField(request, 'params', path)
    for (const path of fieldsOf(query, schema.querystring as Schema).slice(1)) await tryField(request, 'query', path)
    if (body === undefined) continue
    for (const path of fieldsOf(body, schema.body as Schema)) await tryField(request, 'body', path)
  }
  return complaints
}
