/** The pieces of an excerpt, the found words apart. Everything else of its markup is left out. */
export function excerptPieces(excerpt: string): { text: string; isHit: boolean }[] {
  const { body } = new DOMParser().parseFromString(excerpt, 'text/html')
  return [...body.childNodes].map(node => ({ text: node.textContent ?? '', isHit: node.nodeName === 'B' }))
}
