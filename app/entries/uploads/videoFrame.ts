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

/**
 * Returns a frame from the beginning of a video as a data URL, for its preview. Undefined if the device can't decode
 * it.
 */
export async function videoFrame(file: File): Promise<string | undefined> {
  if (!file.type.startsWith('video/')) return undefined
  const address = URL.createObjectURL(file)
  const video = Object.assign(document.createElement('video'), { muted: true, playsInline: true, preload: 'auto' })
  try {
    const isRead = when(video, 'loadeddata')
    video.src = address
    await isRead
    // Don't use the first frame, since many videos start with a black one.
    const isThere = when(video, 'seeked')
    video.currentTime = Math.min(1, (Number.isFinite(video.duration) ? video.duration : 0) / 2)
    await isThere
    const { videoWidth: width, videoHeight: height } = video
    const shrink = Math.min(1, maxSide / Math.max(width, height))
    const canvas = Object.assign(document.createElement('canvas'), {
      width: Math.round(width * shrink),
      height: Math.round(height * shrink),
    })
    canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height)
    return [0.75, 0.4].map(quality => canvas.toDataURL('image/jpeg', quality)).find(({ length }) => length < maxLength)
  } catch {
    return undefined
  } finally {
    video.removeAttribute('src')
    video.load()
    URL.revokeObjectURL(address)
  }
}
