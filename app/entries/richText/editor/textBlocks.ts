import { readText, writeText } from './storedText.ts'

const isList = (node: Node): node is HTMLElement => node instanceof HTMLElement && ['UL', 'OL'].includes(node.tagName)

/**
 * The blocks at the top of a text, of lists their points, in the editor's own words: put together again they are the text.
 */
export function textBlocks(markup: string): string[] {
  const { body } = new DOMParser().parseFromString(writeText(readText(markup)), 'text/html')
  return [...body.childNodes].flatMap(node => {
    if (isList(node)) {
      const points = [...node.children].map(point => point.outerHTML)
      node.replaceChildren()
      const end = `</${node.localName}>`
      return [node.outerHTML.slice(0, -end.length), ...points, end]
    }
    if (node instanceof HTMLElement) return node.outerHTML
    const words = document.createElement('p')
    words.textContent = node.textContent
    return words.textContent?.trim() ? words.outerHTML : []
  })
}
