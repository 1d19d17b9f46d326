/** A video that this device can't read says nothing for longer. */
const longestWait = 5000
const longestSide = 960
/** The server takes no larger field of a form. */
const mostSigns = 450_000

const when = (target: EventTarget, event: string) =>
  new Promise<void>((done, failed) => {
    target.addEventListener(event, () => done(), { once: true })
    target.addEventListener('error', failed, { once: true })
    setTimeout(failed, longestWait)
  })

/** The beginning of a video as a picture, which stands for it until somebody plays it; nothing where it can't be drawn. */
export async function videoFrame(file: File): Promise<string | undefined> {
  if (!file.type.startsWith('video/')) return undefined
  const address = URL.createObjectURL(file)
  const video = Object.assign(document.createElement('video'), { muted: true, playsInline: true, preload: 'auto' })
  try {
    const isRead = when(video, 'loadeddata')
    video.src = address
    await isRead
    // Many begin with a black frame.
    const isThere = when(video, 'seeked')
    video.currentTime = Math.min(1, (Number.isFinite(video.duration) ? video.duration : 0) / 2)
    await isThere
    const { videoWidth: width, videoHeight: height } = video
    const shrink = Math.min(1, longestSide / Math.max(width, height))
    const canvas = Object.assign(document.createElement('canvas'), {
      width: Math.round(width * shrink),
      height: Math.round(height * shrink),
    })
    canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height)
    return [0.75, 0.4].map(quality => canvas.toDataURL('image/jpeg', quality)).find(({ length }) => length < mostSigns)
  } catch {
    return undefined
  } finally {
    video.removeAttribute('src')
    video.load()
    URL.revokeObjectURL(address)
  }
}
