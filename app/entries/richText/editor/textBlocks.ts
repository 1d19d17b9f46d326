import { readText, writeText } from './storedText.ts'

const lists = 'ul, ol'
const read = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body

/** The blocks at the top of a text, of lists their points, each in a list of its own, in the editor's own words. */
export function textBlocks(markup: string): string[] {
  return [...read(writeText(readText(markup))).childNodes].flatMap(node => {
    if (!(node instanceof HTMLElement)) {
      const words = document.createElement('p')
      words.textContent = node.textContent
      return words.textContent?.trim() ? words.outerHTML : []
    }
    if (!node.matches(lists)) return node.outerHTML
    return [...node.children].map(point => {
      const list = node.cloneNode() as HTMLElement
      list.append(point)
      return list.outerHTML
    })
  })
}

/** The text that they are together: points that follow each other are one list again. */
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
