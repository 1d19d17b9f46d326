import type { FastifyInstance } from 'fastify'
import { createWorker } from '../core/concurrency/worker.ts'
import { cacheTexts, maxTextLength, parseText, type ParsedText } from './richText.ts'

/** Minimum number of characters: a smaller request is parsed faster than it is sent to the worker thread. */
const minCharacters = 20_000
/** Maximum number of characters of all texts. No form has more; larger requests contain files that are sent as text. */
const maxCharacters = 5_000_000

const thread = createWorker<{ read: typeof read }>(new URL(import.meta.url))

/** Parses texts in the worker thread. Returns null for a text that is rejected: storing it throws the error later. */
export const read = (texts: string[]): (ParsedText | null)[] => texts.map(parseText)

/** Collects all texts that may contain markup. Files that are sent as text consist of plain ASCII without spaces. */
function collectTexts(value: unknown, found: string[] = []): string[] {
  if (typeof value === 'string') {
    if (value.length <= maxTextLength && /[\s<&\x80-\uffff]/.test(value)) found.push(value)
  } else if (typeof value === 'object' && value) {
    for (const inner of Object.values(value)) collectTexts(inner, found)
  }
  return found
}

/** Parses texts in a worker thread, and caches the results for `cleanHtml()` and `plainText()`. */
export async function parseInWorker(texts: string[]) {
  cacheTexts(texts, await thread.read(texts))
}

/**
 * Parses long texts, or the many texts of a checklist, before the request is handled. This can take 100 ms and more, so
 * it runs in a worker thread to keep the event loop free.
 */
export function parseLongTexts(app: FastifyInstance) {
  app.addHook('preHandler', async ({ body, session }) => {
    // Ignore unauthenticated clients: they store no markup, and must not delay the texts of users.
    if (!session) return
    const texts = collectTexts(body)
    const characters = texts.reduce((sum, text) => sum + text.length, 0)
    if (characters < minCharacters || characters > maxCharacters) return
    await parseInWorker(texts)
  })
}
