import type { FastifyInstance } from 'fastify'
import { basename } from 'node:path'
import { Readable } from 'node:stream'
import { createWorker } from '../../../core/concurrency/worker.ts'
import type { Database } from '../../../core/data/database.ts'
import { HttpError } from '../../../core/httpError.ts'
import { addStored, fileFolder, poolFor } from '../../../entries/files/attachments.ts'
import { storeFile, type StoredFile } from '../../../entries/files/storedFile.ts'
import { parseInWorker } from '../../../entries/parseLongTexts.ts'
import { cleanHtml, maxTextLength } from '../../../entries/richText.ts'
import { articleRef, partOf, type VersionRow } from '../rows.ts'

/** Processes imported pages in a worker thread, since they can be very long. */
export const pages = createWorker<typeof import('./importedPage.ts')>(new URL('./importedPage.ts', import.meta.url))

const batchSize = 10
const maxPictureBytes = 10_000_000
/** Maximum number of pictures that one import downloads. Any further pictures become links. */
const maxPictures = 300
const timeoutMs = 45_000

export interface ImportedContent {
  /** Sanitized HTML. */
  text: string
  pictures: Map<string, StoredFile>
  /** Number of pictures that couldn't be downloaded. */
  missing: number
}

const nameOf = (address: string) => basename(new URL(address).pathname)

/**
 * Returns a function that imports external pages one after the other, with their pictures. `read` downloads a picture.
 */
export function createImporter(
  { settings }: FastifyInstance,
  read: (address: string, limit: number) => Promise<Buffer>,
) {
  // These limits apply to all pages of the import together.
  const endTime = Date.now() + timeoutMs
  let remainingPictures = maxPictures

  /** Downloads and stores the pictures. Leaves out those that can't be downloaded. */
  async function fetchPictures(addresses: string[]): Promise<ImportedContent['pictures']> {
    const storedPictures: ImportedContent['pictures'] = new Map()
    async function fetchPicture(address: string) {
      const content = await read(address, maxPictureBytes)
      // Skip pictures that exceed the limit: their content was cut off.
      if (content.length >= maxPictureBytes) return
      const claimed = { title: nameOf(address), mimeType: 'image/' }
      storedPictures.set(address, await storeFile(settings.dataDir, Readable.from([content]), claimed))
    }

    const allowedAddresses = addresses.slice(0, remainingPictures)
    remainingPictures -= allowedAddresses.length
    for (let start = 0; start < allowedAddresses.length && Date.now() < endTime; start += batchSize) {
      const batch = allowedAddresses.slice(start, start + batchSize)
      await Promise.allSettled(batch.map(fetchPicture))
    }
    return storedPictures
  }

  /** Imports a page, and stores its pictures on this server. Links continue to lead to the original site. */
  return async function importPage(html: string, from: { page: string; pictures: string }): Promise<ImportedContent> {
    if (html.length > maxTextLength) throw new HttpError(413, 'The text is too long.')
    await parseInWorker([html])
    const cleanedHtml = cleanHtml(html)
    const pictureAddresses = await pages.picturesOf(cleanedHtml, from.pictures)
    const pictures = await fetchPictures(pictureAddresses)
    const paths = new Map([...pictures].map(([address, { file }]) => [address, `/${fileFolder}${file}`]))
    const htmlWithLinks = await pages.withWholeLinks(cleanedHtml, from.page)
    const htmlWithPictures = await pages.withPictures(htmlWithLinks, from.pictures, paths)
    await parseInWorker([htmlWithPictures])
    return { text: cleanHtml(htmlWithPictures), pictures, missing: pictureAddresses.length - pictures.size }
  }
}

/** Adds the imported pictures to a version. Call this in the transaction that writes the version. */
export function addPictures(
  db: Database,
  { ID, articleID }: Pick<VersionRow, 'ID' | 'articleID'>,
  pictures: ImportedContent['pictures'],
  createrID: number,
) {
  for (const [address, stored] of pictures) {
    const poolID = poolFor(db, articleRef({ ID: articleID }), partOf({ ID }))
    addStored(db, stored, { poolID, title: nameOf(address), createrID })
  }
}
