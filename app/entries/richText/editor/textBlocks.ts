import { readText, writeText } from './storedText.ts'

const lists = 'ul, ol'
const read = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body

/**
 * Splits a text into its top-level blocks, as the editor would write them. Each list item becomes a list of its own.
 */
export function textBlocks(markup: string): string[] {
  return [...read(writeText(readText(markup))).childNodes].flatMap(node => {
    if (!(node instanceof HTMLElement)) {
      const paragraph = document.createElement('p')
      paragraph.textContent = node.textContent
      return paragraph.textContent?.trim() ? paragraph.outerHTML : []
    }
    if (!node.matches(lists)) return node.outerHTML
    return [...node.children].map(point => {
      const list = node.cloneNode() as HTMLElement
      list.append(point)
      return list.outerHTML
    })
  })
}

/** Joins the blocks to one text again. Neighbouring lists of the same kind become one. */
export function textOfBlocks(blocks: string[]): string {
  const body = read(blocks.join(''))
  for (const list of body.querySelectorAll(`:scope > :is(${lists}) + :is(${lists})`)) {
    const before = list.previousElementSibling!
    if (!before.cloneNode().isEqualNode(list.cloneNode())) continue
    before.append(...list.childNodes)
    list.remove()
  }
  return body.innerHTML
}
