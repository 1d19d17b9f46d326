import { readTagCode, type TagType } from '@api/operations/tags.ts'
import { currentGlobals } from './quorlGlobals.ts'

/** Returns the beginning of the addresses on the hotel's own tags: host and path, without "https://". */
export const smartTagHost = () => currentGlobals.value?.smartTagHost ?? `${location.host}/tag`

/** Returns the code of the tag whose address is in this text, if there is one. */
export function smartTagCode(text: string): string | undefined {
  const start = `${smartTagHost()}/`
  const at = text.indexOf(start)
  if (at >= 0) return text.slice(at + start.length) || undefined
  // Accept any server address: a tag keeps the address that the server had when the tag was made.
  return readTagCode(text.split('/tag/')[1] ?? '')
}

/**
 * Returns the URL of a tag's page. "brisq" stands for the hotel's own tags, "nfc" for others, which are identified by
 * their serial number.
 */
export const tagUrl = (type: TagType, code: string) => `/mobileTag/${type}/code/${encodeURIComponent(code)}`
