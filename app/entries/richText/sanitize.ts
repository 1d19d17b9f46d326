import DOMPurify, { type Config } from 'dompurify'

const config: Config = {
  USE_PROFILES: { html: true },
  // Allowed links: web pages, mail, phone numbers and addresses within the app. Pictures may also use data URLs.
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|tel):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
  ADD_ATTR: ['target'],
  // No forms, no global styles, and no automatic playback.
  FORBID_TAGS: ['style', 'form', 'input', 'textarea', 'select', 'option', 'button', 'dialog'],
  FORBID_ATTR: ['autoplay', 'popover', 'popovertarget', 'popovertargetaction'],
}

/**
 * All user-written HTML must pass through here as the last step before it enters the page. Put the result into an
 * element with the class "rich-text", which contains its styles.
 */
export const sanitize = (markup: string | Node): DocumentFragment =>
  // DOMPurify returns null for a frameset.
  DOMPurify.sanitize(markup, { ...config, RETURN_DOM_FRAGMENT: true }) ?? document.createDocumentFragment()

export const sanitizeHtml = (markup: string): string => DOMPurify.sanitize(markup, config)

/** Parses HTML in an inert document, which loads and runs nothing. */
export function readMarkup(markup: string): HTMLElement {
  const { body } = document.implementation.createHTMLDocument()
  body.innerHTML = markup
  return body
}
