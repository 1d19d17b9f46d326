import type { ScannedTag } from '@/device/tags.ts'

const maxAgeMs = 60_000

let passed: { tag: ScannedTag; time: number } | undefined

/** The tag that was just scanned at a door, so that the room's page doesn't ask for another scan. */
export const lastDoorTag = {
  pass: (tag: ScannedTag) => void (passed = { tag, time: Date.now() }),
  take(): ScannedTag | undefined {
    const taken = passed && Date.now() - passed.time < maxAgeMs ? passed.tag : undefined
    passed = undefined
    return taken
  },
}
