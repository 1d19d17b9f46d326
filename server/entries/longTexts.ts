import type { FastifyInstance } from 'fastify'
import { inThread } from '../core/aside/inThread.ts'
import { cleanHtml, keepReading, plainText, type Reading } from './richText.ts'

/** A request with fewer letters is read faster than it is handed over. */
const many = 20_000
/** No form has more of them. What goes beyond is no text, such as a file that comes as one. */
const most = 2_000_000

const thread = inThread<{ read: typeof read }>(new URL(import.meta.url))

/** Null for what is refused: whoever stores the text will say so. */
export const read = (texts: string[]): (Reading | null)[] =>
  texts.map(html => {
    try {
      const clean = cleanHtml(html)
      return { clean, plain: plainText(clean) }
    } catch {
      return null
    }
  })

function markupIn(value: unknown, found: string[] = []): string[] {
  if (typeof value === 'string') {
    if (value.includes('<')) found.push(value)
  } else if (typeof value === 'object' && value) {
    for (const inner of Object.values(value)) markupIn(inner, found)
  }
  return found
}

/** What is cleaned and read of these texts afterwards is ready at once. */
export async function readAhead(texts: string[]) {
  const readings = await thread.read(texts)
  readings.forEach((reading, at) => keepReading(texts[at]!, reading))
}

/**
 * To read a long text, or the many of a checklist, takes a tenth of a second and more. It is done aside before the
 * request is handled, so that nobody else waits.
 */
export function readLongTexts(app: FastifyInstance) {
  app.addHook('preHandler', async ({ body, session }) => {
    // Strangers write nothing that is kept as markup, and must not keep the others' texts waiting.
    if (!session) return
    const texts = markupIn(body)
    const letters = texts.reduce((sum, text) => sum + text.length, 0)
    if (letters < many || letters > most) return
    await readAhead(texts)
  })
}
