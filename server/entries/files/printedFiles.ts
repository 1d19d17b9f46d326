import type { AttachmentRecord } from '../../../api/entries/attachments.ts'
import type { Content } from 'pdfmake/interfaces.js'
import { basename, join } from 'node:path'
import { processImage } from '../../core/pictures.ts'
import { fitToWidth, type PdfImage } from '../../core/documents/richContent.ts'
import { filesDir } from './storedFile.ts'

const pathOf = (dataDir: string, fileName: string) => join(filesDir(dataDir), basename(fileName))

/** Converts a picture for use in a PDF. Returns undefined if it is damaged or missing. */
const printablePicture = (path: string): Promise<PdfImage | undefined> =>
  processImage(path, picture =>
    picture
      .autoOrient()
      .resize({ width: 1000, height: 1000, fit: 'inside', withoutEnlargement: true })
      .flatten({ background: '#fff' })
      .jpeg({ quality: 80 })
      .toBuffer({ resolveWithObject: true }),
  ).then(
    // Convert pixels (96 per inch) to points (72 per inch).
    ({ data, info }) => ({ image: `data:image/jpeg;base64,${data.toString('base64')}`, width: info.width * 0.75 }),
    () => undefined,
  )

/** Returns the pictures that a text contains, and the other files, which are printed below it. */
export async function picturesIn(dataDir: string, html: string, files: AttachmentRecord[]) {
  const pictures: Record<string, PdfImage> = {}
  for (const { role, fileName } of files) {
    const isShown = role === 'image' && html.includes(fileName)
    if (!isShown) continue
    const picture = await printablePicture(pathOf(dataDir, fileName))
    if (picture) pictures[basename(fileName)] = picture
  }
  return { pictures, otherFiles: files.filter(({ fileName }) => !(basename(fileName) in pictures)) }
}

/** Width of a row of pictures in points: that of an upright page without its margins. */
const contentWidth = 510

/** Prints pictures in rows, and the names of all other files. */
export async function printedFiles(dataDir: string, files: AttachmentRecord[], picturesPerRow = 2): Promise<Content[]> {
  const imageFiles = files.filter(({ role }) => role === 'image')
  const otherFiles = files.filter(({ role }) => role === 'attachement' || role === 'video')
  const results = await Promise.all(imageFiles.map(({ fileName }) => printablePicture(pathOf(dataDir, fileName))))
  const pictures = results.filter(picture => picture !== undefined)

  const columnCount = Math.min(6, Math.max(1, Math.round(picturesPerRow)))
  const content: Content[] = []
  for (let start = 0; start < pictures.length; start += columnCount) {
    const row = pictures.slice(start, start + columnCount)
    const columns: Content[] = row.map(picture => fitToWidth(picture, contentWidth / columnCount))
    // Fill the last row, since the columns of a row share its whole width.
    while (columns.length < columnCount) columns.push('')
    content.push({ columns, columnGap: 8, margin: [0, 10, 0, 0] })
  }
  if (otherFiles.length) content.push({ ul: otherFiles.map(({ title }) => title), margin: [0, 10, 0, 0] })
  return content
}
