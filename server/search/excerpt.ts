import { escapeHtml } from '../core/requests/pages.ts'
import { typedIn, writtenWords, type TypedWord } from './words.ts'

const longest = 160
const before = 40
/** Nobody waits until a whole book has been looked through for the best sentence. */
export const mostRead = 10_000

/**
 * The part of these texts that has most of the typed words, with `<b>` around them; the rest is escaped. When none is
 * there, the first text's beginning.
 */
export function excerptOf(texts: string[], typed: TypedWord[]): string {
  let best = { text: '', hits: new Map<TypedWord, number>() }
  for (const text of texts) {
    if (best.hits.size === typed.length) break
    const hits = hitsIn(text.slice(0, mostRead), typed)
    if (!best.text || hits.size > best.hits.size) best = { text, hits }
  }
  return marked(cut(best.text, Math.min(...best.hits.values(), mostRead)), typed)
}

/** Where each of the typed words stands first. */
function hitsIn(text: string, typed: TypedWord[]): Map<TypedWord, number> {
  const hits = new Map<TypedWord, number>()
  for (const { written, index } of writtenWords(text)) {
    for (const one of typedIn(written, typed)) if (!hits.has(one)) hits.set(one, index)
    if (hits.size === typed.length) break
  }
  return hits
}

function cut(text: string, hit: number): string {
  const gap = text.slice(Math.max(0, hit - before), hit).search(/[\s、。，！？]/)
  const start = hit <= before || hit === mostRead ? 0 : gap >= 0 ? hit - before + gap + 1 : hit
  const piece = text.slice(start, start + longest)
  const isRest = start + longest >= text.length
  return `${start ? '… ' : ''}${isRest ? piece : `${piece.replace(/\s+\S{0,40}$/, '')} …`}`
}

function marked(text: string, typed: TypedWord[]): string {
  let html = ''
  let end = 0
  for (const { written, index } of writtenWords(text)) {
    if (!typedIn(written, typed).length) continue
    const start = end
    end = index + written.length
    html += `${escapeHtml(text.slice(start, index))}<b>${escapeHtml(text.slice(index, end))}</b>`
  }
  return html + escapeHtml(text.slice(end))
}
