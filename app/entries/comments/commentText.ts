import type { Id } from '@api/common.ts'
import { elementMarkup } from '../elementMarkup.ts'

/** A field that was only touched holds an empty paragraph. A non-breaking space is a text. */
export const isEmptyText = (markup: string) =>
  !/[^ \t\r\n]/.test(markup.replace(/<p(\s[^>]*)?>|<\/p>|<br\s*\/?>/gi, ''))

/** Names a person in a text; the server tells her of it. */
export const mentionOf = (person: { ID: Id; name: string }) =>
  `${elementMarkup('a', { href: `/user/show/${person.ID}` }, `@${person.name}`)}&nbsp;`
