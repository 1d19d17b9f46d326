/** A word processor writes lists as paragraphs that say in their style how deep they stand. */
const levelOf = (paragraph: Element) =>
  Number(/mso-list:[^;]*level(\d)/.exec(paragraph.getAttribute('style') ?? '')?.[1] ?? 0)

/** The sign in front of an item, which a real list draws by itself. */
function takeSign(paragraph: Element): string {
  const sign = paragraph.querySelector('[style*="mso-list:Ignore" i], [style*="mso-list: Ignore" i]')
  const text = sign?.textContent?.trim() ?? ''
  sign?.remove()
  return text
}

/** Makes real lists of them, nested as deep as they were. */
export function listOfficeParagraphs(body: HTMLElement) {
  let open: HTMLElement[] = []
  for (const paragraph of [...body.querySelectorAll('p, h1, h2, h3, h4, h5, h6')]) {
    const level = levelOf(paragraph)
    if (!level || open[0] !== paragraph.previousElementSibling) open = []
    if (!level) continue
    const kind = /^\(?\w{1,4}[.)]/.test(takeSign(paragraph)) ? 'ol' : 'ul'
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
