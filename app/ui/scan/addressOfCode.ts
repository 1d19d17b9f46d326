import { urlToAppLocation } from '@/core/org/entryTypes.ts'
import { smartTagCode, tagUrl } from '@/core/org/smartTags.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { hasValue } from '@api/common.ts'
import { readTagCode, type SmartTag } from '@api/operations/tags.ts'

/** Asks the server whether there is a tag with this code. */
async function isTag(code: string): Promise<boolean> {
  try {
    const { ID } = await ajax('mobileTags/get').post<SmartTag>({ type: 'brisq', code })
    return hasValue(ID)
  } catch {
    return false
  }
}

/** Returns the address of the page for a scanned or typed code: that of a tag, of an entry, or of search results. */
export async function addressOfCode(code: string): Promise<string> {
  if (code === 'mobileTagMultiCreate') return '/mobileTagMultiCreate'
  const scannedTag = smartTagCode(code)
  if (scannedTag) return tagUrl('brisq', scannedTag)
  // A word such as "department" could also be the code of a tag, so ask the server.
  const typedTag = readTagCode(code)
  if (typedTag && (await isTag(typedTag))) return tagUrl('brisq', typedTag)
  const entryUrl = /^https?:/.test(code) && urlToAppLocation(code)
  return entryUrl || `/search?q=${encodeURIComponent(code)}`
}
