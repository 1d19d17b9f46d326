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
    const picture = role === 'image' && html.includes(fileName) && (await printablePicture(pathOf(dataDir, fileName)))
    if (picture) pictures[basename(fileName)] = picture
  }
  return { pictures, others: files.filter(({ fileName }) => !(basename(fileName) in pictures)) }
}

/** Prints pictures in rows, and the names of all other files. */
export async function printedFiles(dataDir: string, all: AttachmentRecord[], picturesPerRow = 2): Promise<Content[]> {
  const files = all.filter(({ role }) => ['image', 'attachement', 'video'].includes(role))
  const pictures = await Promise.all(
    files.filter(({ role }) => role === 'image').map(file => printablePicture(pathOf(dataDir, file.fileName))),
  )
  const perRow = Math.min(6, Math.max(1, Math.round(picturesPerRow)))
  const shown = pictures.filter(picture => picture !== undefined)
  const rows = Array.from({ length: Math.ceil(shown.length / perRow) }, (_, at) =>
    shown.slice(at * perRow, (at + 1) * perRow),
  )
  const names = files.flatMap(({ role, title }) => (role === 'image' ? [] : [title]))
  return [
    ...rows.map((row): Content => ({
      columns: Array.from({ length: perRow }, (_, at) => (row[at] ? fitToWidth(row[at], 510 / perRow) : '')),
      columnGap: 8,
      margin: [0, 10, 0, 0],
    })),
    ...(names.length ? [{ ul: names, margin: [0, 10, 0, 0] } satisfies Content] : []),
  ]
}
