import type { Id } from '@api/common.ts'
import { elementMarkup } from '../elementMarkup.ts'

/**
 * Whether a comment is empty. An editor that was only focused contains an empty paragraph. A non-breaking space counts
 * as text.
 */
export const isEmptyText = (markup: string) =>
  !/[^ \t\r\n]/.test(markup.replace(/<p(\s[^>]*)?>|<\/p>|<br\s*\/?>/gi, ''))

/** HTML of a mention. The server notifies the mentioned user. */
export const mentionOf = (person: { ID: Id; name: string }) =>
  `${elementMarkup('a', { href: `/user/show/${person.ID}` }, `@${person.name}`)}&nbsp;`
