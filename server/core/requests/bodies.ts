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
  let valueCount = 0
  for (let index = 0; index < json.length; index++) {
    const char = json[index]
    if (char === '"') index = endOfString(json, index)
    if (char === '{' || char === '[') depth++
    if (char === '}' || char === ']') depth--
    if (char === ',') valueCount++
    if (depth > maxDepth) return 'This is nested too deeply'
    if (valueCount > maxValues) return 'This is too long'
  }
  return undefined
}

/** Returns the index of the quote that ends the string in the JSON. A quote after a backslash belongs to the string. */
function endOfString(json: string, start: number): number {
  let index = start + 1
  while (index < json.length && json[index] !== '"') index += json[index] === '\\' ? 2 : 1
  return index
}

const forbiddenNameText = 'A field has a name that is not allowed'
/**
 * Whether the JSON contains a field "toString" or "valueOf". Such an object can't be converted to a text or a number:
 * even an error message about it would throw.
 */
function hasForbiddenName(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false
  if (Object.hasOwn(value, 'toString') || Object.hasOwn(value, 'valueOf')) return true
  return Object.values(value).some(hasForbiddenName)
}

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
