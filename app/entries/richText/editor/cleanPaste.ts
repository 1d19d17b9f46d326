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
    // Start with the last rule, since later rules take precedence over earlier ones.
    for (const rule of [...sheet.cssRules].reverse()) {
      if (!(rule instanceof CSSStyleRule)) continue
      const elements = page.body.querySelectorAll<HTMLElement>(rule.selectorText)
      for (const element of elements) addMissingStyles(element, rule.style)
    }
    style.remove()
  }
}

/** Copies the properties that the element doesn't have yet, since inline styles take precedence over all rules. */
function addMissingStyles({ style }: HTMLElement, ruleStyle: CSSStyleDeclaration) {
  for (const name of ruleStyle) {
    if (!style.getPropertyValue(name)) style.setProperty(name, ruleStyle.getPropertyValue(name))
  }
}

const plainColors =
  /^(black|white|gr[ae]y|silver|windowtext|window|canvastext|currentcolor|inherit|initial|transparent)$/i

/** Returns the colour if it carries a meaning. Black, white and grey are just the default look, and are dropped. */
function meaningfulColor(color: string): string {
  const isName = /^[a-z]+$/i.test(color)
  if (isName) return plainColors.test(color) ? '' : color
  if (!color.startsWith('rgb')) return ''

  const [red = 0, green = 0, blue = 0, alpha = 1] = (color.match(/[\d.]+/g) ?? []).map(Number)
  const isTransparent = alpha === 0
  const isGrey = Math.max(red, green, blue) - Math.min(red, green, blue) <= 40
  return isTransparent || isGrey ? '' : color
}

function wrapContent(element: Element, tag: string) {
  const inner = element.ownerDocument.createElement(tag)
  inner.append(...element.childNodes)
  element.append(inner)
}

/** Converts meaningful styles to elements, such as bold text to `<strong>`, and removes all others. */
function convertStyles(element: HTMLElement) {
  const isWronglyBold = element.matches('b, strong') && /^(normal|[1-4]00)$/.test(element.style.fontWeight)
  if (isWronglyBold) {
    element.replaceWith(...element.childNodes)
    return
  }
  const containsText = !element.matches('table, tbody, tr, ul, ol, a')
  if (containsText) wrapStyledText(element)
  reduceAttributes(element)
}

function wrapStyledText(element: HTMLElement) {
  const { fontWeight, fontStyle, textDecorationLine, textDecoration } = element.style
  const isBoldByDefault = element.matches('h1, h2, h3, h4, h5, h6, th, b, strong')
  const hasBoldStyle = fontWeight === 'bold' || Number(fontWeight) >= 600
  if (hasBoldStyle && !isBoldByDefault) wrapContent(element, 'strong')
  if (fontStyle === 'italic') wrapContent(element, 'em')
  if (/underline/.test(textDecorationLine || textDecoration)) wrapContent(element, 'u')
}

/** Removes all attributes, except for a few that have a meaning, and colours. */
function reduceAttributes(element: HTMLElement) {
  const keptStyle = element.ownerDocument.createElement('span').style
  // Assign the colour to a style first: that converts it to a name or to "rgb(…)".
  keptStyle.color = element.style.color || element.getAttribute('color') || ''
  keptStyle.color = element.matches('a') ? '' : meaningfulColor(keptStyle.color)
  keptStyle.backgroundColor = meaningfulColor(element.style.backgroundColor)

  const keptNames = element.matches('img') ? [...keptAttributes, ...size] : keptAttributes
  for (const { name } of [...element.attributes]) {
    if (!keptNames.includes(name)) element.removeAttribute(name)
  }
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
  // Without a table around them, the parser would join the text of all cells.
  const hasBareRows = /<tr\b/i.test(markup) && !/<table\b/i.test(markup)
  const page = new DOMParser().parseFromString(hasBareRows ? `<table>${markup}` : markup, 'text/html')
  const { body } = page
  applyStyleSheets(page)
  // This recognizes list items by their styles, so do it before those are removed.
  listOfficeParagraphs(body)
  for (const element of page.querySelectorAll('meta, title, link, script, colgroup, caption:empty')) element.remove()
  for (const element of body.querySelectorAll<HTMLElement>('*')) convertStyles(element)

  // Start with the innermost containers, since the others are unwrapped depending on their content.
  const containers = [...body.querySelectorAll('div, section, article, header, footer, main, aside, nav')]
  for (const container of containers.reverse()) unwrapContainer(container)
  for (const element of body.querySelectorAll(':is(span, font):not([style])'))
    element.replaceWith(...element.childNodes)
  return body
}
