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
  let open: HTMLElement[] = []
  for (const paragraph of [...body.querySelectorAll('p, h1, h2, h3, h4, h5, h6')]) {
    const level = levelOf(paragraph)
    if (!level || open[0] !== paragraph.previousElementSibling) open = []
    if (!level) continue
    const kind = /^\(?\w{1,4}[.)]/.test(removeMarker(paragraph)) ? 'ol' : 'ul'
    open = open.slice(0, open[level - 1]?.localName === kind ? level : level - 1)
    while (open.length < level) {
      const list = body.ownerDocument.createElement(kind)
      const outer = open.at(-1)
      if (outer) (outer.lastElementChild ?? outer).append(list)
      else paragraph.before(list)
      open.push(list)
    }
    const item = body.ownerDocument.createElement('li')
    item.append(...paragraph.childNodes)
    open.at(-1)!.append(item)
    paragraph.remove()
  }
}
