import type { ScannedTag } from '@/device/tags.ts'

/**
 * Whether a scanned tag belongs to the room. The scanned text may begin with a control character that isn't part of the
 * code.
 */
export function isTagOfRoom({ nfcID, smartTagID }: ScannedTag, tagsOfRoom: { code: string }[]): boolean {
  const scannedCodes = [nfcID, smartTagID, smartTagID?.slice(1)]
  return tagsOfRoom.some(({ code }) => Boolean(code) && scannedCodes.includes(code))
}
