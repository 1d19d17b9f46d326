/**
 * Splits the excerpt of a search result into plain text and matches, which are marked with <b>. Any other markup is
 * dropped.
 */
export function excerptPieces(excerpt: string): { text: string; isHit: boolean }[] {
  const { body } = new DOMParser().parseFromString(excerpt, 'text/html')
  return [...body.childNodes].map(node => ({ text: node.textContent ?? '', isHit: node.nodeName === 'B' }))
}
