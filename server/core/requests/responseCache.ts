import type { FastifyReply, FastifyRequest } from 'fastify'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import { secondsPerMinute, unixNow } from '../time/time.ts'

const compress = {
  br: (text: string) =>
    promisify(brotliCompress)(text, { params: { [constants.BROTLI_PARAM_QUALITY]: constants.BROTLI_MIN_QUALITY + 5 } }),
  gzip: (text: string) => promisify(gzip)(text),
  identity: async (text: string) => Buffer.from(text),
}

/**
 * Escapes all characters beyond ASCII. A single "ł" would make browsers use twice the memory for the whole text, and
 * twice the time to parse it, at each start of the app.
 */
const inAscii = (json: string) =>
  json.replace(/[^\0-\x7f]/g, sign => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`)

/**
 * Cache for long responses that many users request. Each is built and compressed once, and stored until something
 * changes.
 */
export function createResponseCache({ limit = 300, maxAgeSeconds = 10 * secondsPerMinute } = {}) {
  const answers = new Map<string, { body: Promise<Buffer>; time: number }>()
  return {
    clear: () => answers.clear(),

    /** `key` has to include everything that the response depends on. */
    async send(request: FastifyRequest, reply: FastifyReply, key: string, build: () => unknown) {
      const acceptedEncodings = String(request.headers['accept-encoding'])
      const encoding = (['br', 'gzip'] as const).find(name => acceptedEncodings.includes(name)) ?? 'identity'
      const fullKey = `${encoding} ${key}`
      let answer = answers.get(fullKey)
      if (!answer || answer.time < unixNow() - maxAgeSeconds) {
        answer = { body: compress[encoding](inAscii(JSON.stringify(build()))), time: unixNow() }
      }
      // Move it to the end, so that the least recently used response is dropped first.
      answers.delete(fullKey)
      answers.set(fullKey, answer)
      if (answers.size > limit) answers.delete(answers.keys().next().value!)

      reply.header('content-type', 'application/json; charset=utf-8').header('vary', 'accept-encoding')
      if (encoding !== 'identity') reply.header('content-encoding', encoding)
      return answer.body
    },
  }
}

export type ResponseCache = ReturnType<typeof createResponseCache>
