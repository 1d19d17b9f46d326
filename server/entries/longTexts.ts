import type { FastifyInstance } from 'fastify'
import { inThread } from '../core/inThread.ts'
import { cleanHtml, keepReading, plainText, type Reading } from './richText.ts'

/** Shorter ones are read faster than they are handed over. */
const long = 20_000

const thread = inThread<{ read: typeof read }>(new URL(import.meta.url))

/** Nothing for what is refused: whoever stores the text will say so. */
export function read(html: string): Reading | undefined {
  try {
    const clean = cleanHtml(html)
    return { clean, plain: plainText(clean) }
  } catch {
    return undefined
  }
}

function* longTextsIn(value: unknown): Generator<string> {
  if (typeof value === 'string') {
    if (value.length > long && value.includes('<')) yield value
  } else if (typeof value === 'object' && value) {
    for (const inner of Object.values(value)) yield* longTextsIn(inner)
  }
}

/** To read a long text takes a tenth of a second. It is done aside before the request is handled, so that nobody waits. */
export function readLongTexts(app: FastifyInstance) {
  app.addHook('preHandler', async ({ body }) => {
    for (const text of longTextsIn(body)) {
      const reading = await thread.read(text)
      if (reading) keepReading(text, reading)
    }
  })
}
