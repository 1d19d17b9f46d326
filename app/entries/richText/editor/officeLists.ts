/**
 * Returns the nesting level of a list item, or 0 for other paragraphs. Word processors write list items as paragraphs
 * with a special style.
 */
const levelOf = (paragraph: Element) =>
  Number(/mso-list:[^;]*level(\d)/.exec(paragraph.getAttribute('style') ?? '')?.[1] ?? 0)

/** Removes the bullet or number of an item, and returns it. */
function removeMarker(paragraph: Element): string {
  const marker = paragraph.querySelector('[style*="mso-list:Ignore" i], [style*="mso-list: Ignore" i]')
  const text = marker?.textContent?.trim() ?? ''
  marker?.remove()
  return text
}

/** Converts pasted paragraphs that a word processor has styled as list items to nested HTML lists. */
export function listOfficeParagraphs(body: HTMLElement) {
  /** The list that the last item belongs to, with those around it, from the outermost to the innermost. */
  let openLists: HTMLElement[] = []
  for (const paragraph of [...body.querySelectorAll('p, h1, h2, h3, h4, h5, h6')]) {
    const level = levelOf(paragraph)
    const continuesList = level > 0 && openLists[0] === paragraph.previousElementSibling
    if (!continuesList) openLists = []
    if (!level) continue

    const isNumbered = /^\(?\w{1,4}[.)]/.test(removeMarker(paragraph))
    const tag = isNumbered ? 'ol' : 'ul'
    // Close the inner lists, and also the one at this level if it is of the other kind.
    const staysOpen = openLists[level - 1]?.localName === tag
    openLists = openLists.slice(0, staysOpen ? level : level - 1)
    while (openLists.length < level) {
      const list = body.ownerDocument.createElement(tag)
      const outerList = openLists.at(-1)
      if (outerList) (outerList.lastElementChild ?? outerList).append(list)
      else paragraph.before(list)
      openLists.push(list)
    }
    const item = body.ownerDocument.createElement('li')
    item.append(...paragraph.childNodes)
    openLists.at(-1)!.append(item)
    paragraph.remove()
  }
}
