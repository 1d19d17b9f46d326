/** An inert document: elements in it load no images and run no scripts. */
const page = document.implementation.createHTMLDocument()

/** Returns the HTML of one element, with its attributes and text escaped. */
export function elementMarkup(tag: string, attributes: Record<string, string | number | undefined>, text = ''): string {
  const element = page.createElement(tag)
  for (const [name, value] of Object.entries(attributes)) if (value) element.setAttribute(name, String(value))
  element.textContent = text
  return element.outerHTML
}
