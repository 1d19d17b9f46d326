import { hasValue } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { AttachmentRecord, AttachmentSort } from '@api/entries/attachments.ts'

const orders: Record<AttachmentSort, (a: AttachmentRecord, b: AttachmentRecord) => number> = {
  ID: (a, b) => Number(a.ID) - Number(b.ID),
  ID_desc: (a, b) => Number(b.ID) - Number(a.ID),
  natural: (a, b) => lang.compare(a.title, b.title),
  natural_desc: (a, b) => lang.compare(b.title, a.title),
}

/** Returns the visible files in the selected order. Default: the oldest first. */
export const visibleFiles = (list: AttachmentRecord[], sort?: string) =>
  list
    .filter(file => !hasValue(file.hidden) && !hasValue(file.doNotShow))
    .sort(orders[sort as AttachmentSort] ?? orders.ID)

/** Splits the title of a file into name and extension. Without a dot, the whole title is the name. */
export function splitTitle(title: string): { name: string; ending: string } {
  const at = title.lastIndexOf('.')
  return at < 0 ? { name: title, ending: '' } : { name: title.slice(0, at), ending: title.slice(at) }
}
