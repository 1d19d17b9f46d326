import { urlToAppLocation } from '@/core/org/entryTypes.ts'
import { smartTagCode, tagUrl } from '@/core/org/smartTags.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { hasValue } from '@api/common.ts'
import { readTagCode, type SmartTag } from '@api/operations/tags.ts'

const isTag = (code: string) =>
  ajax('mobileTags/get')
    .post<SmartTag>({ type: 'brisq', code })
    .then(
      ({ ID }) => hasValue(ID),
      () => false,
    )

/** Returns the address of the page for a scanned or typed code: that of a tag, of an entry, or of search results. */
export async function addressOfCode(code: string): Promise<string> {
  if (code === 'mobileTagMultiCreate') return '/mobileTagMultiCreate'
  const tag = smartTagCode(code)
  if (tag) return tagUrl('brisq', tag)
  // A word such as "department" could also be the code of a tag, so ask the server.
  const typed = readTagCode(code)
  if (typed && (await isTag(typed))) return tagUrl('brisq', typed)
  const entry = /^https?:/.test(code) && urlToAppLocation(code)
  return entry || `/search?q=${encodeURIComponent(code)}`
}
