import { native, type DeviceInformation } from './native.ts'

export type { DeviceInformation }

/** What the device tells of itself; browsers tell nothing. */
export const deviceInformation = (): DeviceInformation | undefined => native?.information
