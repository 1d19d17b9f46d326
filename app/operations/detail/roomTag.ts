import type { ScannedTag } from '@/device/tags.ts'

/** Whether a scanned tag is one of those that hang in the room. Its own sign may stand before the code that it carries. */
export const isTagOfRoom = ({ nfcID, smartTagID }: ScannedTag, tags: { code: string }[]): boolean =>
  tags.some(({ code }) => Boolean(code) && [nfcID, smartTagID, smartTagID?.slice(1)].includes(code))
