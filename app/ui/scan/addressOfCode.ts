import { urlToAppLocation } from '@/core/house/entryTypes.ts'
import { smartTagCode, tagUrl } from '@/core/house/smartTags.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { hasValue } from '@api/common.ts'
import { typedCode, type SmartTag } from '@api/operations/tags.ts'

const isTag = (code: string) =>
  ajax('mobileTags/get')
    .post<SmartTag>({ type: 'brisq', code })
    .then(
      ({ ID }) => hasValue(ID),
      () => false,
    )

/** Where a code leads that was scanned or typed: a tag, a link to an entry, or a word to search for. */
export async function addressOfCode(code: string): Promise<string> {
  if (code === 'mobileTagMultiCreate') return '/mobileTagMultiCreate'
  const tag = smartTagCode(code)
  if (tag) return tagUrl('brisq', tag)
  // "Department" could be a code, too.
  const typed = typedCode(code)
  if (typed && (await isTag(typed))) return tagUrl('brisq', typed)
  const entry = /^https?:/.test(code) && urlToAppLocation(code)
  return entry || `/search?q=${encodeURIComponent(code)}`
}
