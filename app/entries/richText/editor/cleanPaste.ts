import { listOfficeParagraphs } from './officeLists.ts'

const blocks =
  'p, div, h1, h2, h3, h4, h5, h6, ul, ol, table, blockquote, pre, hr, section, article, header, footer, main'
const keptAttributes = ['href', 'src', 'alt', 'colspan', 'rowspan', 'start']
const size = ['width', 'height']

/**
 * Copies the rules of the style sheets into the elements, since the style sheets are removed. Office programs format
 * text with classes.
 */
function applyStyleSheets(page: Document) {
  if (!('replaceSync' in CSSStyleSheet.prototype)) return
  const sheet = new CSSStyleSheet()
  for (const style of page.querySelectorAll('style')) {
    sheet.replaceSync(style.textContent!.replace(/<!--|-->/g, ''))
    // Start with the last rule, and never overwrite a property: later rules take precedence over earlier ones, and
    // inline styles over all rules.
    for (const rule of [...sheet.cssRules].reverse()) {
      if (!(rule instanceof CSSStyleRule)) continue
      for (const element of page.body.querySelectorAll<HTMLElement>(rule.selectorText)) {
        for (const name of rule.style) {
          if (!element.style.getPropertyValue(name)) element.style.setProperty(name, rule.style.getPropertyValue(name))
        }
      }
    }
    style.remove()
  }
}

const plainColors =
  /^(black|white|gr[ae]y|silver|windowtext|window|canvastext|currentcolor|inherit|initial|transparent)$/i

/** Returns the colour if it carries a meaning. Black, white and grey are just the default look, and are dropped. */
function meaningfulColor(color: string): string {
  if (/^[a-z]+$/i.test(color)) return plainColors.test(color) ? '' : color
  const [red = 0, green = 0, blue = 0, alpha = 1] = (color.match(/[\d.]+/g) ?? []).map(Number)
  const isColorful =
    color.startsWith('rgb') && alpha > 0 && Math.max(red, green, blue) - Math.min(red, green, blue) > 40
  return isColorful ? color : ''
}

function wrapContent(element: Element, tag: string) {
  const inner = element.ownerDocument.createElement(tag)
  inner.append(...element.childNodes)
  element.append(inner)
}

/** Converts meaningful styles to elements, such as bold text to `<strong>`. */
function convertStyles(element: HTMLElement) {
  const { fontWeight, fontStyle, textDecorationLine, textDecoration, color, backgroundColor } = element.style
  const isText = !element.matches('table, tbody, tr, ul, ol, a')
  const isBoldAnyway = element.matches('h1, h2, h3, h4, h5, h6, th, b, strong')
  if (element.matches('b, strong') && /^(normal|[1-4]00)$/.test(fontWeight)) {
    element.replaceWith(...element.childNodes)
    return
  }
  if (isText && !isBoldAnyway && (fontWeight === 'bold' || Number(fontWeight) >= 600)) wrapContent(element, 'strong')
  if (isText && fontStyle === 'italic') wrapContent(element, 'em')
  if (isText && /underline/.test(textDecorationLine || textDecoration)) wrapContent(element, 'u')

  const keptStyle = element.ownerDocument.createElement('span').style
  keptStyle.color = color || element.getAttribute('color') || ''
  keptStyle.color = element.matches('a') ? '' : meaningfulColor(keptStyle.color)
  keptStyle.backgroundColor = meaningfulColor(backgroundColor)
  const keptNames = element.matches('img') ? [...keptAttributes, ...size] : keptAttributes
  for (const { name } of [...element.attributes]) if (!keptNames.includes(name)) element.removeAttribute(name)
  if (keptStyle.cssText) element.setAttribute('style', keptStyle.cssText)
  if (element.matches('table')) element.className = 'frames'
}

/** Replaces a layout container with a paragraph, or with its content. */
function unwrapContainer(element: Element) {
  if (element.querySelector(blocks) || element.matches(':is(li, td, th) > :only-child')) {
    element.replaceWith(...element.childNodes)
    return
  }
  const paragraph = element.ownerDocument.createElement('p')
  paragraph.append(...element.childNodes)
  element.replaceWith(paragraph)
}

/**
 * Reduces HTML from word processors, spreadsheets and web pages to text, lists, tables and pictures. The result still
 * has to be sanitized.
 */
export function cleanPaste(markup: string): HTMLElement {
  const page = new DOMParser().parseFromString(markup, 'text/html')
  applyStyleSheets(page)
  listOfficeParagraphs(page.body)
  for (const rest of page.querySelectorAll('meta, title, link, script, colgroup, caption:empty')) rest.remove()
  for (const element of page.body.querySelectorAll<HTMLElement>('*')) convertStyles(element)
  for (const layer of [
    ...page.body.querySelectorAll('div, section, article, header, footer, main, aside, nav'),
  ].reverse()) {
    unwrapContainer(layer)
  }
  for (const empty of page.body.querySelectorAll('span:not([style]), font')) empty.replaceWith(...empty.childNodes)
  return page.body
}
