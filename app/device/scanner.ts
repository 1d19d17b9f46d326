import { native } from './native.ts'

const mostPixels = 1000

/** Reads a QR code or a barcode in a way of the phone's own; an empty text when the person thought better of it. */
export const readCode: (() => Promise<string>) | undefined = native?.readCode && (() => native!.readCode!())

/** Whether the device is one that people hold to codes. */
export const readsCodes =
  Boolean(readCode) || (Boolean(navigator.mediaDevices) && matchMedia('(any-pointer: coarse)').matches)

export async function hasCamera(): Promise<boolean> {
  const devices = await navigator.mediaDevices?.enumerateDevices().catch(() => [])
  return Boolean(devices?.some(({ kind }) => kind === 'videoinput'))
}

/** What the camera on the back of the phone sees. Fails when the person doesn't let the app look. */
export const openCamera = (): Promise<MediaStream> =>
  navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment', width: { ideal: 1280 } } })

/** Looks for a code in what a video shows now. */
export async function codeIn(video: HTMLVideoElement): Promise<string | undefined> {
  const { readBarcodes } = await loadDecoder()
  const scale = Math.min(1, mostPixels / Math.max(video.videoWidth, video.videoHeight))
  const [width, height] = [Math.round(video.videoWidth * scale), Math.round(video.videoHeight * scale)]
  if (!width || !height) return undefined
  const picture = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  picture.drawImage(video, 0, 0, width, height)
  const [found] = await readBarcodes(picture.getImageData(0, 0, width, height), { maxNumberOfSymbols: 1 })
  return found?.text || undefined
}

const loadDecoder = () => import('./decoder.ts')
