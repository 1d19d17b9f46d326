import { urlToAppLocation } from '@/core/house/entryTypes.ts'
import { smartTagCode, tagUrl } from '@/core/house/smartTags.ts'

/** Where a code leads that was scanned or typed: a tag, a link to an entry, or a word to search for. */
export function addressOfCode(code: string): string {
  if (code === 'mobileTagMultiCreate') return '/mobileTagMultiCreate'
  const tag = smartTagCode(code)
  if (tag) return tagUrl('brisq', tag)
  const entry = /^https?:/.test(code) && urlToAppLocation(code)
  return entry || `/search?q=${encodeURIComponent(code)}`
}
