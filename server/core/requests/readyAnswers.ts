import type { FastifyReply, FastifyRequest } from 'fastify'
import { promisify } from 'node:util'
import { brotliCompress, constants, gzip } from 'node:zlib'
import { minute, unixNow } from '../time/time.ts'

const compress = {
  br: (text: string) =>
    promisify(brotliCompress)(text, { params: { [constants.BROTLI_PARAM_QUALITY]: constants.BROTLI_MIN_QUALITY + 5 } }),
  gzip: (text: string) => promisify(gzip)(text),
  identity: async (text: string) => Buffer.from(text),
}

/**
 * A single name with a letter such as "ł" makes browsers keep all of a text in twice the room, and read it in twice the
 * time, at each start of the app.
 */
const inAscii = (json: string) =>
  json.replace(/[^\0-\x7f]/g, sign => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`)

/** Long answers that many people ask for: built and compressed once, then kept until something changes. */
export function createReadyAnswers({ limit = 300, longestAge = 10 * minute } = {}) {
  const answers = new Map<string, { body: Promise<Buffer>; time: number }>()
  return {
    clear: () => answers.clear(),

    /** `key` names all that the answer depends on. */
    async send(request: FastifyRequest, reply: FastifyReply, key: string, build: () => unknown) {
      const accepted = String(request.headers['accept-encoding'])
      const encoding = (['br', 'gzip'] as const).find(one => accepted.includes(one)) ?? 'identity'
      const fullKey = `${encoding} ${key}`
      let answer = answers.get(fullKey)
      if (!answer || answer.time < unixNow() - longestAge) {
        answer = { body: compress[encoding](inAscii(JSON.stringify(build()))), time: unixNow() }
      }
      // What was asked for last stands last, so the first one is the one to drop.
      answers.delete(fullKey)
      answers.set(fullKey, answer)
      if (answers.size > limit) answers.delete(answers.keys().next().value!)

      reply.header('content-type', 'application/json; charset=utf-8').header('vary', 'accept-encoding')
      if (encoding !== 'identity') reply.header('content-encoding', encoding)
      return answer.body
    },
  }
}

export type ReadyAnswers = ReturnType<typeof createReadyAnswers>
