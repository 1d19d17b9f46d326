import type { FastifyInstance } from 'fastify'
import { HttpError } from '../httpError.ts'
import { waitForTurn } from './limitRequests.ts'

/**
 * Limits for the JSON in a request. No form comes close to them. In a value that is nested much deeper, recursive
 * functions would overflow the stack.
 */
const maxDepth = 40
const maxValues = 30_000

/** Checks the text before it is parsed: thousands of levels or a million values would block the event loop. */
function findProblem(json: string): string | undefined {
  let depth = 0
  let values = 0
  for (let at = 0; at < json.length; at++) {
    const char = json[at]
    if (char === '"') {
      while (++at < json.length && json[at] !== '"') if (json[at] === '\\') at++
    } else if (char === '{' || char === '[') {
      if (++depth > maxDepth) return 'This is nested too deeply'
    } else if (char === '}' || char === ']') depth--
    else if (char === ',' && ++values > maxValues) return 'This is too long'
  }
  return undefined
}

const forbiddenNameText = 'A field has a name that is not allowed'
/**
 * Whether the JSON contains a field "toString" or "valueOf". Such an object can't be converted to a text or a number:
 * even an error message about it would throw.
 */
const hasForbiddenName = (value: unknown): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (Object.hasOwn(value, 'toString') || Object.hasOwn(value, 'valueOf') || Object.values(value).some(hasForbiddenName))

/**
 * Maximum size of a request by an unauthenticated client, in bytes. Their forms are small, and the server can't tell
 * how many requests come from the same client.
 */
const publicBodyLimit = 100_000

/** Rejects JSON that would pass the schemas, but do harm: too deep, too long, or with fields that break conversions. */
export function checkBodies(app: FastifyInstance) {
  app.addHook('onRoute', route => {
    if (route.config?.isPublic) route.bodyLimit ??= publicBodyLimit
  })
  const parse = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser<string>('application/json', { parseAs: 'string' }, (request, json, done) => {
    void waitForTurn(request).then(() => {
      const problem = findProblem(json)
      if (problem) done(new HttpError(400, problem))
      else parse(request, json, done)
    })
  })
  app.addHook('preValidation', async ({ body }) => {
    if (hasForbiddenName(body)) throw new HttpError(400, forbiddenNameText)
  })
}
