import { native, type ScannedTag } from './native.ts'

export type { ScannedTag }

const listeners: ((tag: ScannedTag) => boolean | void)[] = []
native?.onTag?.(tag => {
  // The latest first; whoever takes the tag keeps it from the others.
  for (const listener of [...listeners].reverse()) if (listener(tag) !== false) return
})

/** Hears of every NFC tag that is held to the device while the app is in front, until the returned function is called. */
export function tagsScanned(listener: (tag: ScannedTag) => boolean | void): () => void {
  listeners.push(listener)
  return () => void listeners.splice(listeners.indexOf(listener), 1)
}

/** Some phones read tags only after they were asked to. */
export const beginTagReading: (() => Promise<void>) | undefined =
  native?.beginTagReading && (() => native!.beginTagReading!())
