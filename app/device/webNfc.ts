import type { ScannedTag } from './native.ts'

/** As browsers on some phones have it. */
interface NdefReader extends EventTarget {
  scan(): Promise<void>
  write(message: { records: { recordType: 'url'; data: string }[] }, options: { signal: AbortSignal }): Promise<void>
  makeReadOnly?(options: { signal: AbortSignal }): Promise<void>
}

interface TagEvent extends Event {
  /** "04:9a:bc" */
  serialNumber: string
  message: { records: { recordType: string; data?: DataView }[] }
}

declare global {
  interface Window {
    NDEFReader?: new () => NdefReader
  }
}

/**
 * A tag's number as the hotel's data knows it: the upper half of the bytes counts 9 more, and no byte has a zero in
 * front. Phones have always written it so.
 */
export const tagNumber = (serialNumber: string) =>
  serialNumber
    .split(':')
    .map(byte => Number.parseInt(byte, 16))
    .map(byte => (byte > 127 ? byte + 9 : byte).toString(16))
    .join(':')

/** Handed over by whoever knows the addresses of the hotel's own tags. */
export const ownTags = { codeOf: (_address: string): string | undefined => undefined }

function tagOf({ serialNumber, message }: TagEvent): ScannedTag {
  const addresses = message.records
    .filter(({ recordType }) => ['url', 'absolute-url'].includes(recordType))
    .map(({ data }) => new TextDecoder().decode(data))
  return { nfcID: tagNumber(serialNumber), smartTagID: addresses.map(ownTags.codeOf).findLast(Boolean) }
}

/** The phone was taken away too early, or the tag is none that can be written; all else is about the phone. */
const isAboutTag = (failure: unknown) => ['NetworkError', 'NotSupportedError'].includes((failure as Error).name)
/** A tag that can't be written may still lie there. */
const pause = 300
/** After that it was taken away. */
const closing = 1000

/** Reads and writes tags where the browser can; nothing where it can't. */
export function webNfc(found: (tag: ScannedTag) => void) {
  if (!window.NDEFReader) return undefined
  const reader = new window.NDEFReader()
  let reading: Promise<void> | undefined
  let isWriting = false
  reader.addEventListener('reading', event => {
    if (!isWriting) found(tagOf(event as TagEvent))
  })

  const begin = () =>
    (reading ??= reader.scan().catch(failure => {
      reading = undefined
      throw failure
    }))
  // Whoever has allowed it once need not ask for it every time.
  void navigator.permissions
    ?.query({ name: 'nfc' as PermissionName })
    .then(({ state }) => (state === 'granted' ? begin() : undefined))
    .catch(() => undefined)

  return {
    begin,
    async write(address: string, signal: AbortSignal) {
      // A phone without NFC says so here.
      await begin()
      const isWritten = () =>
        reader.write({ records: [{ recordType: 'url', data: address }] }, { signal }).then(
          () => true,
          failure => {
            if (signal.aborted || !isAboutTag(failure)) throw failure
            return false
          },
        )
      isWriting = true
      try {
        // The next contact tries again.
        while (!(await isWritten())) await new Promise(done => setTimeout(done, pause))
        // Nobody else shall write on it; some tags can't be closed, and the next one that comes is another.
        await reader.makeReadOnly?.({ signal: AbortSignal.timeout(closing) }).catch(() => undefined)
      } finally {
        isWriting = false
      }
    },
  }
}
