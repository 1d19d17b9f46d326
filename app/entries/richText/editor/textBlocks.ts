import { readText, writeText } from './storedText.ts'

const lists = 'ul, ol'
const read = (markup: string) => new DOMParser().parseFromString(markup, 'text/html').body

/**
 * Splits a text into its top-level blocks, as the editor would write them. Each list item becomes a list of its own.
 */
export function textBlocks(markup: string): string[] {
  const body = read(writeText(readText(markup)))
  return [...body.childNodes].flatMap(node => {
    if (!(node instanceof HTMLElement)) return bareTextBlocks(node.textContent ?? '')
    return node.matches(lists) ? listBlocks(node) : [node.outerHTML]
  })
}

/** Puts a text that is in no element into a paragraph. Returns nothing for whitespace. */
function bareTextBlocks(text: string): string[] {
  if (!text.trim()) return []
  const paragraph = document.createElement('p')
  paragraph.textContent = text
  return [paragraph.outerHTML]
}

function listBlocks(list: HTMLElement): string[] {
  return [...list.children].map(item => {
    const listOfItem = list.cloneNode() as HTMLElement
    listOfItem.append(item)
    return listOfItem.outerHTML
  })
}

/** Joins the blocks to one text again. Neighbouring lists of the same kind become one. */
export function textOfBlocks(blocks: string[]): string {
  const body = read(blocks.join(''))
  for (const list of body.querySelectorAll(`:scope > :is(${lists}) + :is(${lists})`)) {
    const previousList = list.previousElementSibling!
    // Compare the elements without their items.
    const isSameKind = previousList.cloneNode().isEqualNode(list.cloneNode())
    if (!isSameKind) continue
    previousList.append(...list.childNodes)
    list.remove()
  }
  return body.innerHTML
}
