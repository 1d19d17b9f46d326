import { native, type ScannedTag } from './native.ts'
import { webNfc } from './webNfc.ts'

export type { ScannedTag }

const listeners: ((tag: ScannedTag) => boolean | void)[] = []

/** A phone that is held to a tag reads it again with each tremble of the hand: so soon, in milliseconds. */
const tremble = 2000
let last = { tag: '', time: 0 }

function tell(tag: ScannedTag) {
  const read = { tag: JSON.stringify(tag), time: Date.now() }
  const isSame = read.tag === last.tag && read.time - last.time < tremble
  last = read
  if (isSame) return
  // The latest first; whoever takes the tag keeps it from the others.
  for (const listener of [...listeners].reverse()) if (listener(tag) !== false) return
}
native?.onTag?.(tell)

const reader = native ? undefined : webNfc(tell)

/** Whether the device reads NFC tags at all. */
export const readsTags = Boolean(native?.onTag || reader)

/** Hears of every NFC tag that is held to the device while the app is in front, until the returned function is called. */
export function tagsScanned(listener: (tag: ScannedTag) => boolean | void): () => void {
  listeners.push(listener)
  return () => void listeners.splice(listeners.indexOf(listener), 1)
}

/** Some phones read tags only after they were asked to. To be called while a tap is handled; fails when NFC is off. */
export const beginTagReading = async (): Promise<void> => (native ? native.beginTagReading?.() : reader?.begin())

/** Writes an address onto the next tag that takes it, for good, unless `signal` gives up before. */
export const writeTag: ((address: string, signal: AbortSignal) => Promise<void>) | undefined = native
  ? native.writeTag && ((address, signal) => native!.writeTag!(address, signal))
  : reader?.write
