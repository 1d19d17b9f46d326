import type { FastifyInstance, FastifyRequest } from 'fastify'
import { subscribe } from 'node:diagnostics_channel'
import { countChanges, send, withRollback, withFields, type Fields, type SentRequest } from './sentRequests.ts'

const nested = (depth: number, wrap: (inner: unknown) => unknown): unknown =>
  depth ? wrap(nested(depth - 1, wrap)) : 'x'

const wrongValues: unknown[] = [
  undefined,
  null,
  '',
  'constructor',
  '__proto__',
  'toString',
  // Half of a surrogate pair, as at the end of a text that was cut off.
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

/** The part of a JSON schema that describes fields. */
interface Schema {
  properties?: Record<string, Schema>
  items?: Schema
  anyOf?: Schema[]
  then?: Schema
  else?: Schema
}

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

/** Parses texts that contain JSON, as the server does. */
function parseJson(value: unknown): unknown {
  if (typeof value !== 'string' || !/^[[{]/.test(value)) return undefined
  try {
    return JSON.parse(value)
  } catch {
    return undefined
  }
}

/**
 * Returns the paths of all fields that were sent or could have been sent. The first path is empty, and stands for the
 * whole value.
 */
function fieldsOf(value: unknown, { anyOf = [], then, else: otherwise, ...rest }: Schema = {}): Path[] {
  // Fields from any variant of the schema could be sent.
  const { properties = {}, items }: Schema = Object.assign({}, ...anyOf, otherwise, then, rest)
  const content = parseJson(value) ?? value
  const paths: Path[] = [[]]
  const addFieldsOf = (key: string, field: unknown, schema?: Schema) =>
    paths.push(...fieldsOf(field, schema).map(path => [key, ...path]))
  if (Array.isArray(content)) {
    // All items have the same fields, so the first one is enough.
    if (content.length) addFieldsOf('0', content[0], items)
    return paths
  }
  const sentFields = isObject(content) ? content : {}
  for (const key of Object.keys({ ...properties, ...sentFields })) addFieldsOf(key, sentFields[key], properties[key])
  return paths
}

/** Returns a copy of `original` with this value in the field at the path. */
function withValue(original: unknown, path: Path, value: unknown): unknown {
  const [key, ...restOfPath] = path
  if (key === undefined) return value
  const content = parseJson(original)
  if (content) return JSON.stringify(withValue(content, path, value))
  if (Array.isArray(original)) {
    const index = Number(key)
    return original.with(index, withValue(original[index], restOfPath, value))
  }
  const fields = isObject(original) ? original : {}
  return { ...fields, [key]: withValue(fields[key], restOfPath, value) }
}

/**
 * Returns one request for each route that only reads data. Such a route may still record that the user has read
 * something.
 */
async function findReadRequests(app: FastifyInstance, requests: SentRequest[]): Promise<SentRequest[]> {
  const readRequests: SentRequest[] = []
  const requestsByRoute = new Map(requests.map(request => [request.route, request]))
  for (const request of requestsByRoute.values()) {
    const onlyReads = await withRollback(app, async () => {
      await send(app, request)
      const countBefore = countChanges(app)
      const { statusCode, headers } = await send(app, request)
      const changeCount = countChanges(app) - countBefore
      return statusCode === 200 && changeCount <= 1 && String(headers['content-type']).includes('json')
    })
    if (onlyReads) readRequests.push(request)
  }
  return readRequests
}

const errors = new WeakMap<object, Error>()
subscribe('tracing:fastify.request.handler:error', message => {
  const { request, error } = message as { request: FastifyRequest; error: Error }
  errors.set(request.raw, error)
})

/** Returns a description of the error if the server has failed unexpectedly (500). */
function unexpectedError({ method, route }: SentRequest, answer: Awaited<ReturnType<typeof send>>): string | undefined {
  if (answer.statusCode !== 500) return undefined
  const [message, position] = errors.get(answer.raw.req)?.stack?.split('\n') ?? [answer.body]
  return `${method} ${route} fails: ${message} ${position?.trim()}`
}

/** Returns the fields that identify the entry in a response: `taskID` and `dayID`, or `ID`. */
function findEntryIDs(answer: unknown): Fields {
  if (!isObject(answer)) return {}
  const { ID, taskID, dayID } = answer
  if (taskID !== undefined) return { taskID, dayID }
  return ID === undefined ? Object.assign({}, ...Object.values(answer).map(findEntryIDs)) : { ID }
}

/** The fields that were already tested with invalid values. Once in each test file is enough. */
const triedFields = new Set<string>()

/**
 * Sends each request with invalid values in every field. None of them may cause an unexpected error, nor store
 * something that makes other requests fail.
 */
export async function tryWrongValues(app: FastifyInstance, requests: SentRequest[]): Promise<string[]> {
  const faults: string[] = []
  const readRequests = await findReadRequests(app, requests)

  async function tryField(request: SentRequest, part: 'params' | 'query' | 'body', path: Path) {
    const field = `${request.method} ${request.route} ${[part, ...path].join('.')}`
    if (triedFields.has(field)) return
    triedFields.add(field)
    for (const value of wrongValues) {
      const failure = await withRollback(app, async () => {
        const countBefore = countChanges(app)
        const answer = await send(app, { ...request, [part]: withValue(request[part], path, value) })
        const hasStoredValue = answer.statusCode === 200 && countChanges(app) !== countBefore
        if (!hasStoredValue) return unexpectedError(request, answer)
        // Now read the changed entry with all other routes.
        app.responseCache.clear()
        const isJson = String(answer.headers['content-type']).includes('json')
        const entryIDs = isJson ? findEntryIDs(answer.json()) : {}
        for (const readRequest of readRequests) {
          const error = unexpectedError(readRequest, await send(app, withFields(readRequest, entryIDs)))
          if (error) return `afterwards ${error}`
        }
      })
      if (failure) faults.push(`${field} = ${JSON.stringify(value)?.slice(0, 40)}: ${failure}`)
    }
  }

  for (const request of requests) {
    const { params, query, body, schema } = request
    for (const path of fieldsOf(params).slice(1)) await tryField(request, 'params', path)
    for (const path of fieldsOf(query, schema.querystring as Schema).slice(1)) await tryField(request, 'query', path)
    if (body === undefined) continue
    for (const path of fieldsOf(body, schema.body as Schema)) await tryField(request, 'body', path)
  }
  return faults
}
