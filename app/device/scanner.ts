import { native } from './native.ts'

/**
 * Reads a QR code or a barcode with the camera; an empty text when the person thought better of it. Browsers have no
 * such reader: there the code is typed.
 */
export const readCode: (() => Promise<string>) | undefined = native?.readCode && (() => native!.readCode!())
