import type { ScannedTag } from '@/device/tags.ts'

const maxAgeMs = 60_000

let lastScan: { tag: ScannedTag; time: number } | undefined

/** The tag that was just scanned at a door, so that the room's page doesn't ask for another scan. */
export const lastDoorTag = {
  pass(tag: ScannedTag) {
    lastScan = { tag, time: Date.now() }
  },
  /** Returns the tag if it was scanned within the last minute. Only one page can take it. */
  take(): ScannedTag | undefined {
    const scan = lastScan
    lastScan = undefined
    const isRecent = scan && Date.now() - scan.time < maxAgeMs
    return isRecent ? scan.tag : undefined
  },
}
