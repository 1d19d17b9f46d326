export interface DeviceInformation {
  serial?: string
  uuid?: string
  manufacturer?: string
  model?: string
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
  /** Leaves the app. */
  exit?(): void
}

export const native = (window as { nativeDevice?: NativeDevice }).nativeDevice
