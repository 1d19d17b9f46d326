import { escapeHtml } from '../core/requests/pages.ts'
import { typedIn, type TypedWord } from './words.ts'

const longest = 160
const before = 40
/** Nobody waits until a whole book has been looked through for the best sentence. */
export const mostRead = 10_000

/** A word with the apostrophes, hyphens and accents that belong to it. */
const word = /[\p{L}\p{N}\p{M}]+(?:['’`-][\p{L}\p{N}\p{M}]+)*/gu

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
  for (const { 0: written, index } of text.matchAll(word)) {
    for (const one of typedIn(written, typed)) if (!hits.has(one)) hits.set(one, index)
    if (hits.size === typed.length) break
  }
  return hits
}

function cut(text: string, hit: number): string {
  const blank = text.indexOf(' ', hit - before)
  const start = hit <= before || hit === mostRead ? 0 : blank >= 0 && blank < hit ? blank + 1 : hit
  const piece = text.slice(start, start + longest)
  const isRest = start + longest >= text.length
  return `${start ? '… ' : ''}${isRest ? piece : `${piece.replace(/\s+\S*$/, '')} …`}`
}

function marked(text: string, typed: TypedWord[]): string {
  let html = ''
  let end = 0
  for (const { 0: written, index } of text.matchAll(word)) {
    if (!typedIn(written, typed).length) continue
    html += `${escapeHtml(text.slice(end, index))}<b>${escapeHtml(written)}</b>`
    end = index + written.length
  }
  return html + escapeHtml(text.slice(end))
}
