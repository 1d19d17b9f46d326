import { escapeHtml } from '../core/requests/pages.ts'
import { matchingWords, writtenWords, type TypedWord } from './words.ts'

const maxExcerptLength = 160
const contextLength = 40
/** Number of characters of a text in which the best part is searched. Whole books would take too long. */
export const maxSearchedLength = 10_000

/**
 * Returns the part of these texts with most of the typed words, as escaped HTML with `<b>` around each of them. If no
 * text has any, returns the beginning of the first one.
 */
export function excerptOf(texts: string[], typed: TypedWord[]): string {
  let best = { text: '', hits: new Map<TypedWord, number>() }
  for (const text of texts) {
    if (best.hits.size === typed.length) break
    const hits = hitsIn(text.slice(0, maxSearchedLength), typed)
    if (!best.text || hits.size > best.hits.size) best = { text, hits }
  }
  return highlight(excerptAround(best.text, Math.min(...best.hits.values(), maxSearchedLength)), typed)
}

/** Returns the first position of each typed word in the text. */
function hitsIn(text: string, typed: TypedWord[]): Map<TypedWord, number> {
  const hits = new Map<TypedWord, number>()
  for (const { written, index } of writtenWords(text)) {
    for (const one of matchingWords(written, typed)) if (!hits.has(one)) hits.set(one, index)
    if (hits.size === typed.length) break
  }
  return hits
}

function excerptAround(text: string, hit: number): string {
  const gap = text.slice(Math.max(0, hit - contextLength), hit).search(/[\s、。，！？]/)
  const start = hit <= contextLength || hit === maxSearchedLength ? 0 : gap >= 0 ? hit - contextLength + gap + 1 : hit
  const piece = text.slice(start, start + maxExcerptLength)
  const isRest = start + maxExcerptLength >= text.length
  return `${start ? '… ' : ''}${isRest ? piece : `${piece.replace(/\s+\S{0,40}$/, '')} …`}`
}

function highlight(text: string, typed: TypedWord[]): string {
  let html = ''
  let end = 0
  for (const { written, index } of writtenWords(text)) {
    if (!matchingWords(written, typed).length) continue
    const start = end
    end = index + written.length
    html += `${escapeHtml(text.slice(start, index))}<b>${escapeHtml(text.slice(index, end))}</b>`
  }
  return html + escapeHtml(text.slice(end))
}
