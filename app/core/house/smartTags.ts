import { typedCode, type TagType } from '@api/operations/tags.ts'
import { currentGlobals } from './quorlGlobals.ts'

/** What the addresses on the hotel's own tags begin with. */
export const smartTagHost = () => currentGlobals.value?.smartTagHost ?? `${location.host}/tag`

/** The code of a tag whose address stands in this text; nothing when it holds none. */
export function smartTagCode(text: string): string | undefined {
  const start = `${smartTagHost()}/`
  const at = text.indexOf(start)
  if (at >= 0) return text.slice(at + start.length) || undefined
  // Tags keep the address that the server had when they were made.
  return typedCode(text.split('/tag/')[1] ?? '')
}

/** The screen of a tag: "brisq" for one of the hotel's own, "nfc" for any other, by the number it was made with. */
export const tagUrl = (type: TagType, code: string) => `/mobileTag/${type}/code/${encodeURIComponent(code)}`
