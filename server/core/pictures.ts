import { isMainThread } from 'node:worker_threads'
import sharp, { type Metadata, type Sharp } from 'sharp'
import { createFairQueue } from './concurrency/fairQueue.ts'
import { HttpError } from './httpError.ts'
import { secondsPerDay } from './time/time.ts'

/**
 * Folder of logos and portraits. They are public, because the login page shows them and browsers load images without
 * the session header.
 */
export const pictureFolder = 'images'

/** How long browsers may cache a picture, in seconds. A changed picture gets a new URL (`v=`). */
export const pictureAge = 30 * secondsPerDay

/**
 * Whether the path is that of a public picture. Each segment begins with a letter or digit, which rules out `..` and
 * hidden files.
 */
export const isPicture = (path: string) => /^images(\/[A-Za-z0-9][\w.-]*)+$/.test(path)

// Disable sharp's own cache, which would keep all input in memory. Callers cache the results that they need again.
sharp.cache(false)

/** Maximum size of a picture. Phone cameras have reached 200 megapixels. */
const maxPixels = 250_000_000

/**
 * Node.js has four threads for everything that isn't JavaScript. Use at most two of them. Worker threads share the same
 * four, so each takes only one.
 */
const imageQueue = createFairQueue(isMainThread ? 2 : 1)

/**
 * Maximum memory for a picture in bytes. It limits formats that can't be processed line by line, but need the whole
 * picture in memory.
 */
const maxBytesInMemory = 500_000_000
/** Pictures that need more memory than this, in bytes, are processed one at a time. */
const largePictureBytes = 100_000_000
const largePictureQueue = createFairQueue(1)

/** Returns how many bytes of memory each pixel needs. 0 for formats that are processed line by line. */
function bytesPerPixel({ format, isProgressive, orientation = 1 }: Metadata): number {
  if (format === 'heif') return 24
  if (format === 'gif' || isProgressive) return 6
  // To rotate a picture, all of it has to be in memory, except for JPEG.
  const needsRotation = orientation > 1
  return needsRotation && format !== 'jpeg' ? 4 : 0
}

/**
 * Reads the metadata, and throws if the picture is too large to be processed. Queued like the processing itself, since
 * counting the frames of a GIF can take long.
 */
export async function readPictureMetadata(file: string | Buffer, queueKey?: string) {
  const metadata = await imageQueue(() => sharp(file, { limitInputPixels: false }).metadata(), queueKey).catch(() => {
    throw new HttpError(422, 'This picture is damaged')
  })
  const pixels = metadata.width * metadata.height
  const bytesInMemory = pixels * bytesPerPixel(metadata)
  if (pixels > maxPixels || bytesInMemory > maxBytesInMemory) {
    throw new HttpError(422, 'This picture has too many pixels')
  }
  return { ...metadata, bytesInMemory }
}

function processTinyPicture() {
  const picture = sharp({ create: { width: 1, height: 1, channels: 3, background: '#000' } })
  picture.png().toBuffer(() => undefined)
}

/**
 * Processes tiny pictures until this one is finished. libvips, the library below sharp, ends idle threads after 15
 * seconds. If a picture arrives at that moment, libvips forgets it until the next one is processed (seen with 8.18).
 */
async function withReminders<T>(work: () => Promise<T>): Promise<T> {
  const timer = setInterval(processTinyPicture, 1000)
  try {
    return await work()
  } finally {
    clearInterval(timer)
  }
}

/**
 * Processes a picture in a fair queue; all pictures go through here. Phones often write files with small errors that
 * nobody sees, so only a picture that can't be decoded counts as damaged.
 */
export async function processImage<T>(
  file: string | Buffer,
  processWith: (picture: Sharp, metadata: Metadata) => Promise<T>,
  queueKey?: string,
): Promise<T> {
  const { bytesInMemory, ...metadata } = await readPictureMetadata(file, queueKey)
  const render = () => processWith(sharp(file, { limitInputPixels: maxPixels, failOn: 'error' }), metadata)
  const run = () => imageQueue(() => withReminders(render), queueKey)
  return bytesInMemory > largePictureBytes ? largePictureQueue(run) : run()
}

/** Size as displayed, after EXIF rotation. Throws if the picture is damaged or too large. */
export async function pictureSize(file: string): Promise<{ width: number; height: number }> {
  // Decode the whole file: a truncated one still has a valid beginning.
  await processImage(file, picture => picture.resize(16).toBuffer())
  return (await readPictureMetadata(file)).autoOrient
}
