import type { FastifyInstance } from 'fastify'
import { Refusal } from '../refusal.ts'
import { herTurn } from './takeTurns.ts'

/** No form comes near these. Much deeper, whoever walks through the value runs out of stack. */
const deepest = 40
const mostValues = 30_000

/** Known before it is read: thousands of levels, or a million values, would hold up everybody else. */
function complaintAbout(json: string): string | undefined {
  let depth = 0
  let values = 0
  for (let at = 0; at < json.length; at++) {
    const sign = json[at]
    if (sign === '"') {
      while (++at < json.length && json[at] !== '"') if (json[at] === '\\') at++
    } else if (sign === '{' || sign === '[') {
      if (++depth > deepest) return 'This is nested too deeply'
    } else if (sign === '}' || sign === ']') depth--
    else if (sign === ',' && ++values > mostValues) return 'This is too long'
  }
  return undefined
}

const oddName = 'A field has a name that is not allowed'
/** It could not be turned into a text or a number, not even to say that it is none. */
const hasOddName = (value: unknown): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (Object.hasOwn(value, 'toString') || Object.hasOwn(value, 'valueOf') || Object.values(value).some(hasOddName))

/** Strangers fill in small forms. Nobody knows how many of them are the same one. */
const mostOfStrangers = 100_000

/** JSON that no schema would think of. */
export function checkBodies(app: FastifyInstance) {
  app.addHook('onRoute', route => {
    if (route.config?.isPublic) route.bodyLimit ??= mostOfStrangers
  })
  const parse = app.getDefaultJsonParser('error', 'error')
  app.addContentTypeParser<string>('application/json', { parseAs: 'string' }, (request, json, done) => {
    void herTurn(request).then(() => {
      const complaint = complaintAbout(json)
      if (complaint) done(new Refusal(400, complaint))
      else parse(request, json, done)
    })
  })
  app.addHook('preValidation', async ({ body }) => {
    if (hasOddName(body)) throw new Refusal(400, oddName)
  })
}
