import { native, type DeviceInformation } from './native.ts'

export type { DeviceInformation }

/** Model and serial number of the device. Undefined in browsers. */
export const deviceInformation = (): DeviceInformation | undefined => native?.information
