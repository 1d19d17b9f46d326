import { native, type ScannedTag } from './native.ts'
import { webNfc } from './webNfc.ts'

export type { ScannedTag }

const listeners: ((tag: ScannedTag) => boolean | void)[] = []

/** A phone that is held to a tag reads it again and again. Ignore repeats within this time. */
const ignoreRepeatsMs = 2000
let lastScan = { tag: '', time: 0 }

function report(tag: ScannedTag) {
  const scan = { tag: JSON.stringify(tag), time: Date.now() }
  const isRepeat = scan.tag === lastScan.tag && scan.time - lastScan.time < ignoreRepeatsMs
  lastScan = scan
  if (isRepeat) return
  // The latest listener comes first. The others get the tag only if it returns false.
  for (const listener of [...listeners].reverse()) {
    const isHandled = listener(tag) !== false
    if (isHandled) return
  }
}
native?.onTag?.(report)

const reader = native ? undefined : webNfc(report)

export const canReadTags = Boolean(native?.onTag || reader)

/** Subscribes to NFC tags that are scanned while the app is in the foreground. Returns the unsubscribe function. */
export function onTagScanned(listener: (tag: ScannedTag) => boolean | void): () => void {
  listeners.push(listener)
  return () => void listeners.splice(listeners.indexOf(listener), 1)
}

/** Starts NFC reading on phones that need it. Call this inside a tap handler. Rejects if NFC is off. */
export const beginTagReading = async (): Promise<void> => (native ? native.beginTagReading?.() : reader?.begin())

/** Writes a URL to the next writable tag, and locks the tag. `signal` cancels this. */
export const writeTag: ((address: string, signal: AbortSignal) => Promise<void>) | undefined = native
  ? native.writeTag && ((address, signal) => native!.writeTag!(address, signal))
  : reader?.write
