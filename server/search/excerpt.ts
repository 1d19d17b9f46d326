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
  let bestText = ''
  let bestHits = new Map<TypedWord, number>()
  for (const text of texts) {
    if (bestHits.size === typed.length) break
    const hits = hitsIn(text.slice(0, maxSearchedLength), typed)
    if (bestText && hits.size <= bestHits.size) continue
    bestText = text
    bestHits = hits
  }
  const firstHit = bestHits.size ? Math.min(...bestHits.values()) : 0
  return highlight(excerptAround(bestText, firstHit), typed)
}

/** Returns the first position of each typed word in the text. */
function hitsIn(text: string, typed: TypedWord[]): Map<TypedWord, number> {
  const hits = new Map<TypedWord, number>()
  for (const { written, index } of writtenWords(text)) {
    for (const typedWord of matchingWords(written, typed)) {
      if (!hits.has(typedWord)) hits.set(typedWord, index)
    }
    if (hits.size === typed.length) break
  }
  return hits
}

/** Returns the part of a text around this position, with "…" where the text goes on. */
function excerptAround(text: string, position: number): string {
  const start = excerptStart(text, position)
  const end = start + maxExcerptLength
  const excerpt = text.slice(start, end)
  const prefix = start > 0 ? '… ' : ''
  if (end >= text.length) return prefix + excerpt
  // Don't cut the last word in two.
  const wholeWords = excerpt.replace(/\s+\S{0,40}$/, '')
  return `${prefix}${wholeWords} …`
}

/** Returns the beginning of a word or sentence shortly before this position. */
function excerptStart(text: string, position: number): number {
  if (position <= contextLength) return 0
  const contextStart = position - contextLength
  const firstGap = text.slice(contextStart, position).search(/[\s、。，！？]/)
  return firstGap < 0 ? position : contextStart + firstGap + 1
}

/** Returns a text as HTML, with `<b>` around each of the typed words. */
function highlight(text: string, typed: TypedWord[]): string {
  let html = ''
  let previousEnd = 0
  for (const { written, index } of writtenWords(text)) {
    if (!matchingWords(written, typed).length) continue
    const end = index + written.length
    html += `${escapeHtml(text.slice(previousEnd, index))}<b>${escapeHtml(text.slice(index, end))}</b>`
    previousEnd = end
  }
  return html + escapeHtml(text.slice(previousEnd))
}
