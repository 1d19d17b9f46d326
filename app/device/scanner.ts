import { native } from './native.ts'

const maxSidePixels = 1000

/** Opens the scanner of a native build, if it has one. Resolves with an empty string if the user cancels. */
export const scanWithNativeApp: (() => Promise<string>) | undefined = native?.readCode && (() => native!.readCode!())

/** Whether to offer scanning: only on phones and tablets with a camera. */
export const canScanCodes =
  Boolean(scanWithNativeApp) || (Boolean(navigator.mediaDevices) && matchMedia('(any-pointer: coarse)').matches)

export async function hasCamera(): Promise<boolean> {
  const devices = await navigator.mediaDevices?.enumerateDevices().catch(() => [])
  return Boolean(devices?.some(({ kind }) => kind === 'videoinput'))
}

/** Starts the rear camera. Rejects if the user denies access. */
export const openCamera = (): Promise<MediaStream> =>
  navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment', width: { ideal: 1280 } } })

/** Decodes a QR code or barcode in the current frame of a video. */
export async function decodeFrame(video: HTMLVideoElement): Promise<string | undefined> {
  const { readBarcodes } = await loadDecoder()
  const scale = Math.min(1, maxSidePixels / Math.max(video.videoWidth, video.videoHeight))
  const width = Math.round(video.videoWidth * scale)
  const height = Math.round(video.videoHeight * scale)
  const hasFrame = width > 0 && height > 0
  if (!hasFrame) return undefined

  const canvas = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  canvas.drawImage(video, 0, 0, width, height)
  const [barcode] = await readBarcodes(canvas.getImageData(0, 0, width, height), { maxNumberOfSymbols: 1 })
  return barcode?.text || undefined
}

const loadDecoder = () => import('./decoder.ts')
