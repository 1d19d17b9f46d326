import type { PushPayload } from '@api/entries/notifications.ts'

export interface DeviceInformation {
  serial?: string
  uuid?: string
  manufacturer?: string
  model?: string
}

export interface ScannedTag {
  /** The number that the tag was made with. */
  nfcID?: string
  /** What is written on it, when it is one of the hotel's own. */
  smartTagID?: string
}

/**
 * Whether the phone tells what is new while the app is closed: "ask" when its person has not been asked yet,
 * "afterInstalling" when it does so only for apps on the home screen.
 */
export type PushState = 'allowed' | 'ask' | 'refused' | 'afterInstalling' | 'unavailable'

export interface DevicePush {
  state(): PushState
  /** Asks the person. To be called while a tap is handled. */
  ask(): Promise<PushState>
  /** Gives what the server reaches this phone by; `senderID` is what the phone knows the server by. */
  register(senderID: string): Promise<string>
  /** From now on the phone hears nothing, and what it shows goes. Gives what it was reached by. */
  unregister(): Promise<string | undefined>
  /** Takes away what the phone shows of these messages. */
  clear(isOver: (message: PushPayload) => boolean): Promise<void>
  /** Hears of messages that arrive while the app is open, and of those that somebody taps. */
  onMessage(listener: (message: PushPayload, isTapped: boolean) => void): void
  /** The person's own wishes that this phone can follow. */
  follows: { sound: boolean; vibration: boolean }
}

/**
 * What the shell of a phone build puts on the page, as `window.nativeDevice`, before the app starts. Only the files of
 * this folder look at it, each for the one thing that it offers to the rest of the app; where it lacks something, the
 * browser's own way serves. A test plays a device by putting such an object there itself.
 */
export interface NativeDevice {
  information?: DeviceInformation
  /** Opens an address outside the app. */
  openAddress?(address: string): void
  /** Takes a picture, or lets the person choose files; empty when she cancels. */
  pickFiles?(source: 'camera' | 'photos' | 'files'): Promise<File[]>
  /** Reads a QR code or a barcode with the camera; empty when she cancels. */
  readCode?(): Promise<string>
  /** Tells of every NFC tag that is held to the device. */
  onTag?(listener: (tag: ScannedTag) => void): void
  /** Switches the reading of tags on, where that is needed. */
  beginTagReading?(): Promise<void>
  /** Writes an address onto the next tag that takes it, and closes it for others. */
  writeTag?(address: string, signal: AbortSignal): Promise<void>
  /** Tells of files that somebody shares with the app. */
  onSharedFiles?(listener: (files: File[]) => void): void
  /** Keeps a file under its name, and opens it. */
  saveFile?(file: File): Promise<void>
  /** How the phone tells what is new while the app is closed. */
  push?: DevicePush
  /** Puts a number on the app's icon. */
  setBadge?(count: number): void
  /** What stands in the bundle of the app under this key. */
  readBundleSetting?(key: string): Promise<string>
}

export const native = (window as { nativeDevice?: NativeDevice }).nativeDevice
