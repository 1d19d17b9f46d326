import type { ScannedTag } from '@/device/tags.ts'

const lasts = 60_000

let passed: { tag: ScannedTag; time: number } | undefined

/** The tag at a door was read just now: the room's work, which opens next, need not ask for it once more. */
export const passedTag = {
  pass: (tag: ScannedTag) => void (passed = { tag, time: Date.now() }),
  take(): ScannedTag | undefined {
    const taken = passed && Date.now() - passed.time < lasts ? passed.tag : undefined
    passed = undefined
    return taken
  },
}
