import type { TagType } from '@api/tags.ts'
import { currentGlobals } from './quorlGlobals.ts'

/** What the addresses on the hotel's own tags begin with. */
export const smartTagHost = () => currentGlobals.value?.smartTagHost ?? `${location.host}/tag`

/** The code of a tag whose address stands in this text; nothing when it holds none. */
export function smartTagCode(text: string): string | undefined {
  const start = `${smartTagHost()}/`
  const at = text.indexOf(start)
  return at < 0 ? undefined : text.slice(at + start.length) || undefined
}

/** The screen of a tag: "brisq" for one of the hotel's own, "nfc" for any other, by the number it was made with. */
export const tagUrl = (type: TagType, code: string) => `/mobileTag/${type}/code/${encodeURIComponent(code)}`
