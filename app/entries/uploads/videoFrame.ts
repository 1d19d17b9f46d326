/**
 * How long to wait for an event of the video, in milliseconds. If the device can't decode the video, there may be none.
 */
const timeoutMs = 5000
const maxSide = 960
/** Maximum length of the picture as a data URL. The server doesn't accept longer form fields. */
const maxLength = 450_000

const when = (target: EventTarget, event: string) =>
  new Promise<void>((done, failed) => {
    target.addEventListener(event, () => done(), { once: true })
    target.addEventListener('error', failed, { once: true })
    setTimeout(failed, timeoutMs)
  })

/** Returns the current frame of a video as a data URL. Undefined if it is too long for the server. */
function toDataUrl(video: HTMLVideoElement): string | undefined {
  const scale = Math.min(1, maxSide / Math.max(video.videoWidth, video.videoHeight))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(video.videoWidth * scale)
  canvas.height = Math.round(video.videoHeight * scale)
  canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height)
  // The lower quality is for pictures that would be too long in the higher one.
  const dataUrls = [0.75, 0.4].map(quality => canvas.toDataURL('image/jpeg', quality))
  return dataUrls.find(({ length }) => length < maxLength)
}

/**
 * Returns a frame from the beginning of a video as a data URL, for its preview. Undefined if the device can't decode
 * it.
 */
export async function videoFrame(file: File): Promise<string | undefined> {
  if (!file.type.startsWith('video/')) return undefined
  const address = URL.createObjectURL(file)
  const video = Object.assign(document.createElement('video'), { muted: true, playsInline: true, preload: 'auto' })
  try {
    // Listen for each event before causing it, or it could be missed.
    const whenLoaded = when(video, 'loadeddata')
    video.src = address
    await whenLoaded
    const whenMoved = when(video, 'seeked')
    // Don't use the first frame, since many videos start with a black one.
    const seconds = Number.isFinite(video.duration) ? video.duration : 0
    video.currentTime = Math.min(1, seconds / 2)
    await whenMoved
    return toDataUrl(video)
  } catch {
    return undefined
  } finally {
    video.removeAttribute('src')
    video.load()
    URL.revokeObjectURL(address)
  }
}
