import sharp from 'sharp'
import { Refusal } from '../requests/refusal.ts'
import { day } from '../time/time.ts'

/** Logos and portraits are open to everybody: a login page shows them, and a browser fetches them by itself. */
export const pictureFolder = 'images'

/** A changed picture gets a new address (`v=`), so browsers may keep the old one. */
export const pictureAge = 30 * day

/** Each step begins with a letter or a digit: no way leads out of the folder, nor to a hidden file. */
export const isPicture = (path: string) => /^images(\/[A-Za-z0-9][\w.-]*)+$/.test(path)

/** The cameras of phones have come to 200 megapixels. */
const mostPixels = 250_000_000

/** What isn't written line by line is held in memory as a whole. */
const mostPixelsAtOnce = 100_000_000

/** Phones write pictures with small faults that nobody sees; only what can't be shown counts as damaged. */
export const openPicture = (file: string | Buffer) => sharp(file, { limitInputPixels: mostPixels, failOn: 'error' })

/** As the picture is shown. Fails for a damaged one, and with a refusal for one that is too large to be shown here. */
export async function pictureSize(file: string): Promise<{ width: number; height: number }> {
  const { width, height, format, isProgressive } = await sharp(file, { limitInputPixels: false }).metadata()
  const isInLines = ['jpeg', 'png'].includes(format) && !isProgressive
  if (width * height > (isInLines ? mostPixels : mostPixelsAtOnce)) {
    throw new Refusal(422, 'This picture has too many pixels')
  }
  // A file can be cut off behind a good beginning, so all of it is read.
  await openPicture(file).resize(16).toBuffer()
  return (await openPicture(file).metadata()).autoOrient
}
