import type { FastifyInstance } from 'fastify'
import { inThread } from '../core/aside/inThread.ts'
import { keepReadings, longestText, readText, type Reading } from './richText.ts'

/** A request with fewer letters is read faster than it is handed over. */
const many = 20_000
/** Of all texts. No form has more; what goes beyond are files that come as texts. */
const most = 5_000_000

const thread = inThread<{ read: typeof read }>(new URL(import.meta.url))

/** Null for what is refused: whoever stores the text will say so. */
export const read = (texts: string[]): (Reading | null)[] => texts.map(readText)

/** A file that comes as a text has plain letters alone, and no blanks. */
function textsIn(value: unknown, found: string[] = []): string[] {
  if (typeof value === 'string') {
    if (value.length <= longestText && /[\s<&\x80-\uffff]/.test(value)) found.push(value)
  } else if (typeof value === 'object' && value) {
    for (const inner of Object.values(value)) textsIn(inner, found)
  }
  return found
}

/** What is cleaned and read of these texts afterwards is ready at once. */
export async function readAhead(texts: string[]) {
  keepReadings(texts, await thread.read(texts))
}

/**
 * To read a long text, or the many of a checklist, takes a tenth of a second and more. It is done aside before the
 * request is handled, so that nobody else waits.
 */
export function readLongTexts(app: FastifyInstance) {
  app.addHook('preHandler', async ({ body, session }) => {
    // Strangers write nothing that is kept as markup, and must not keep the others' texts waiting.
    if (!session) return
    const texts = textsIn(body)
    const letters = texts.reduce((sum, text) => sum + text.length, 0)
    if (letters < many || letters > most) return
    await readAhead(texts)
  })
}
