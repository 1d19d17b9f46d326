import { isMainThread } from 'node:worker_threads'
import sharp, { type Metadata, type Sharp } from 'sharp'
import { inTurns } from './aside/turns.ts'
import { Refusal } from './refusal.ts'
import { day } from './time/time.ts'

/** Logos and portraits are open to everybody: a login page shows them, and a browser fetches them by itself. */
export const pictureFolder = 'images'

/** A changed picture gets a new address (`v=`), so browsers may keep the old one. */
export const pictureAge = 30 * day

/** Each step begins with a letter or a digit: no way leads out of the folder, nor to a hidden file. */
export const isPicture = (path: string) => /^images(\/[A-Za-z0-9][\w.-]*)+$/.test(path)

// What was drawn is kept by whoever needs it again. This would keep all that was read for it.
sharp.cache(false)

/** The cameras of phones have come to 200 megapixels. */
const mostPixels = 250_000_000

/** Two of the four threads that Node.js has for all that isn't JavaScript. Threads of our own have none but these. */
const drawing = inTurns(isMainThread ? 2 : 1)

/** In bytes, of what isn't drawn line by line, but held in memory as a whole. */
const mostHeld = 500_000_000
/** More than that is held for one picture at a time. */
const muchHeld = 100_000_000
const large = inTurns(1)

function heldByPixel({ format, isProgressive, orientation = 1 }: Metadata): number {
  if (format === 'heif') return 24
  if (format === 'gif' || isProgressive) return 6
  return orientation > 1 && format !== 'jpeg' ? 4 : 0
}

/**
 * What a file says of itself, before anything is drawn. Refuses what is too large to be drawn here. In turns as well: the
 * frames of a GIF are counted one by one, and it may have millions.
 */
export async function pictureHead(file: string | Buffer, who?: string) {
  const head = await drawing(() => sharp(file, { limitInputPixels: false }).metadata(), who).catch(() => {
    throw new Refusal(422, 'This picture is damaged')
  })
  const pixels = head.width * head.height
  const held = pixels * heldByPixel(head)
  if (pixels > mostPixels || held > mostHeld) throw new Refusal(422, 'This picture has too many pixels')
  return { ...head, held }
}

/**
 * All pictures are drawn by this, in turns. Phones write them with small faults that nobody sees; only what can't be
 * shown counts as damaged.
 */
export async function drawPicture<T>(
  file: string | Buffer,
  draw: (picture: Sharp, head: Metadata) => Promise<T>,
  who?: string,
): Promise<T> {
  const { held, ...head } = await pictureHead(file, who)
  const drawn = () => drawing(() => draw(sharp(file, { limitInputPixels: mostPixels, failOn: 'error' }), head), who)
  return held > muchHeld ? large(drawn) : drawn()
}

/** As the picture is shown. Fails for a damaged one, and with a refusal for one that is too large to be shown here. */
export async function pictureSize(file: string): Promise<{ width: number; height: number }> {
  // A file can be cut off behind a good beginning, so all of it is read.
  await drawPicture(file, picture => picture.resize(16).toBuffer())
  return (await pictureHead(file)).autoOrient
}
