import type { ScannedTag } from '@/device/tags.ts'

/**
 * Whether a scanned tag belongs to the room. The scanned text may begin with a control character that isn't part of the
 * code.
 */
export const isTagOfRoom = ({ nfcID, smartTagID }: ScannedTag, tags: { code: string }[]): boolean =>
  tags.some(({ code }) => Boolean(code) && [nfcID, smartTagID, smartTagID?.slice(1)].includes(code))
