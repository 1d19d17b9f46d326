import type { PushPayload } from '@api/entries/notifications.ts'

export interface DeviceInformation {
  serial?: string
  uuid?: string
  manufacturer?: string
  model?: string
}

export interface ScannedTag {
  /** Serial number of the chip. */
  nfcID?: string
  /** The ID written on the tag, if the tag belongs to a hotel. */
  smartTagID?: string
}

/**
 * Whether this device can show push notifications. "ask": the user hasn't been asked for permission yet.
 * "afterInstalling": only apps on the home screen may show them.
 */
export type PushState = 'allowed' | 'ask' | 'refused' | 'afterInstalling' | 'unavailable'

export interface DevicePush {
  state(): PushState
  /** Asks the user for permission to show notifications. Call this inside a tap handler. */
  ask(): Promise<PushState>
  /**
   * Returns the address to which the server sends push messages. `senderID` is the server's public key or sender ID.
   */
  register(senderID: string): Promise<string>
  /**
   * Unsubscribes from push messages and removes the notifications on this device. Returns the address to which messages
   * were sent.
   */
  unregister(): Promise<string | undefined>
  /** Removes the notifications for which `isOver` returns true. */
  clear(isOver: (message: PushPayload) => boolean): Promise<void>
  /** Subscribes to messages that arrive while the app is open, and to taps on notifications. */
  onMessage(listener: (message: PushPayload, isTapped: boolean) => void): void
  /** Which of the user's notification settings this device supports. */
  follows: { sound: boolean; vibration: boolean }
}

/**
 * The API of a native build, which it puts on the page as `window.nativeDevice` before the app starts. Only the files
 * in this folder use it, and each falls back to the browser's API where a method is missing. Tests simulate a device by
 * setting such an object.
 */
export interface NativeDevice {
  information?: DeviceInformation
  /** Opens an address in the device's browser, or in another app. */
  openAddress?(address: string): void
  /** Takes a picture or opens the file picker. Resolves with no files if the user cancels. */
  pickFiles?(source: 'camera' | 'photos' | 'files'): Promise<File[]>
  /** Scans a QR code or barcode with the camera. Resolves with an empty string if the user cancels. */
  readCode?(): Promise<string>
  /** Subscribes to NFC tags that are held to the device. */
  onTag?(listener: (tag: ScannedTag) => void): void
  /** Starts NFC reading, on devices that don't always read. */
  beginTagReading?(): Promise<void>
  /** Writes an address to the next writable tag, and locks the tag. */
  writeTag?(address: string, signal: AbortSignal): Promise<void>
  /** Subscribes to files that other apps share with this one. */
  onSharedFiles?(listener: (files: File[]) => void): void
  /** Saves a file and opens it. */
  saveFile?(file: File): Promise<void>
  push?: DevicePush
  /** Sets the number on the app's icon. */
  setBadge?(count: number): void
  /** Reads a setting from the app's bundle. */
  readBundleSetting?(key: string): Promise<string>
}

export const native = (window as { nativeDevice?: NativeDevice }).nativeDevice
