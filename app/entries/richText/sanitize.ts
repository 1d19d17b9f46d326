import DOMPurify, { type Config } from 'dompurify'

const config: Config = {
  USE_PROFILES: { html: true },
  // Addresses that may open, and those within the app. A picture may also carry its data with it.
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|tel):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
  ADD_ATTR: ['target'],
  // Nothing that asks for input, restyles the page or plays by itself.
  FORBID_TAGS: ['style', 'form', 'input', 'textarea', 'select', 'option', 'button', 'dialog'],
  FORBID_ATTR: ['autoplay', 'popover', 'popovertarget', 'popovertargetaction'],
}

/**
 * The one way into the page for markup that people wrote: always the last step. Whatever shows it stands in an element
 * of class "rich-text", which its styles can't leave.
 */
export const sanitize = (markup: string | Node): DocumentFragment =>
  // There is nothing where a text claims to be a page of frames.
  DOMPurify.sanitize(markup, { ...config, RETURN_DOM_FRAGMENT: true }) ?? document.createDocumentFragment()

export const sanitizeHtml = (markup: string): string => DOMPurify.sanitize(markup, config)

/** Markup as elements, in a document where nothing loads and nothing runs. */
export function readMarkup(markup: string): HTMLElement {
  const { body } = document.implementation.createHTMLDocument()
  body.innerHTML = markup
  return body
}
