import { onResume } from './lifecycle.ts'
import type { ScannedTag } from './native.ts'

/** The Web NFC API, which TypeScript's DOM types lack. */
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
 * Formats a serial number like the native apps, because hotels have stored it in this form: 9 is added to bytes above
 * 127, and leading zeros are dropped. "04:9a" becomes "4:a3".
 */
export function tagNumber(serialNumber: string): string {
  const bytes = serialNumber.split(':').map(byte => Number.parseInt(byte, 16))
  const storedBytes = bytes.map(byte => (byte > 127 ? byte + 9 : byte))
  return storedBytes.map(byte => byte.toString(16)).join(':')
}

/**
 * Returns the ID of a hotel's own tag, given the address written on it. Injected, since `device/` doesn't know these
 * addresses.
 */
export const ownTags = { codeOf: (_address: string): string | undefined => undefined }

function tagOf({ serialNumber, message }: TagEvent): ScannedTag {
  const addressRecords = message.records.filter(({ recordType }) => ['url', 'absolute-url'].includes(recordType))
  const addresses = addressRecords.map(({ data }) => new TextDecoder().decode(data))
  return { nfcID: tagNumber(serialNumber), smartTagID: addresses.map(ownTags.codeOf).findLast(Boolean) }
}

/**
 * Whether writing failed because of the tag: it was taken away too early, or isn't writable. Other errors concern the
 * phone.
 */
const isAboutTag = (failure: unknown) => ['NetworkError', 'NotSupportedError'].includes((failure as Error).name)
/** Wait before retrying, since a tag that isn't writable may still be in range. */
const retryDelayMs = 300
/** Maximum time to lock a tag, which is enough if the tag is still in range. */
const lockTimeoutMs = 1000

/** Reads and writes tags by Web NFC. Returns undefined if the browser lacks it. */
export function webNfc(onTag: (tag: ScannedTag) => void) {
  if (!window.NDEFReader) return undefined
  const reader = new window.NDEFReader()
  let reading: Promise<void> | undefined
  let isWriting = false
  reader.addEventListener('reading', event => {
    if (!isWriting) onTag(tagOf(event as TagEvent))
  })

  /** Starts reading. After an error, such as a missing permission, the next call tries again. */
  function begin(): Promise<void> {
    reading ??= reader.scan().catch(failure => {
      reading = undefined
      throw failure
    })
    return reading
  }
  async function beginIfPermitted() {
    const permission = await navigator.permissions?.query({ name: 'nfc' as PermissionName })
    if (permission?.state === 'granted') await begin()
  }
  const tryBeginning = () => void beginIfPermitted().catch(() => undefined)
  // If the user has granted permission before, start without a tap.
  tryBeginning()
  // The user may have left the app to turn on NFC.
  onResume(tryBeginning)

  /** Writes to the tag in range, or waits for one. Returns false if it can't be written. */
  async function tryWriting(address: string, signal: AbortSignal): Promise<boolean> {
    try {
      await reader.write({ records: [{ recordType: 'url', data: address }] }, { signal })
      return true
    } catch (failure) {
      if (signal.aborted || !isAboutTag(failure)) throw failure
      return false
    }
  }

  return {
    begin,
    async write(address: string, signal: AbortSignal) {
      // Rejects on phones without NFC.
      await begin()
      isWriting = true
      try {
        while (!(await tryWriting(address, signal))) await new Promise(resolve => setTimeout(resolve, retryDelayMs))
        // Lock the tag, so that nobody can overwrite it. Not all tags can be locked. Without the timeout, this could
        // lock the next tag in range instead.
        await reader.makeReadOnly?.({ signal: AbortSignal.timeout(lockTimeoutMs) }).catch(() => undefined)
      } finally {
        isWriting = false
      }
    },
  }
}
