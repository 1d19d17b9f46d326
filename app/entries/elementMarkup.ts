/** Loads no pictures and runs nothing. */
const page = document.implementation.createHTMLDocument()

/** One element to put into a text that is being written. Names and titles in it stay text. */
export function elementMarkup(tag: string, attributes: Record<string, string | number | undefined>, text = ''): string {
  const element = page.createElement(tag)
  for (const [name, value] of Object.entries(attributes)) if (value) element.setAttribute(name, String(value))
  element.textContent = text
  return element.outerHTML
}
