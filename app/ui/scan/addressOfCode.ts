import { urlToAppLocation } from '@/core/entryTypes.ts'
import { settings } from '@/settings.ts'

/** Where a code leads that was scanned or typed: a tag, a link to an entry, or a word to search for. */
export function addressOfCode(code: string): string {
  if (code === 'mobileTagMultiCreate') return '/mobileTagMultiCreate'
  const [, tag] = code.split(`${settings.smartTagHost}/`)
  if (tag) return `/mobileTag/brisq/code/${encodeURIComponent(tag)}`
  const entry = /^https?:/.test(code) && urlToAppLocation(code)
  return entry || `/search?q=${encodeURIComponent(code)}`
}
