import type { FastifyInstance } from 'fastify'
import { basename } from 'node:path'
import { Readable } from 'node:stream'
import { inThread } from '../../../core/aside/inThread.ts'
import type { Database } from '../../../core/data/database.ts'
import { Refusal } from '../../../core/refusal.ts'
import { addStored, fileFolder, poolFor } from '../../../entries/files/attachments.ts'
import { storeFile, type StoredFile } from '../../../entries/files/storedFile.ts'
import { readAhead } from '../../../entries/longTexts.ts'
import { cleanHtml, longestText } from '../../../entries/richText.ts'
import { articlePlace, partOf, type VersionRow } from '../rows.ts'

/** A page can be as long as a book, and others have their answers meanwhile. */
export const pages = inThread<typeof import('./importedPage.ts')>(new URL('./importedPage.ts', import.meta.url))

const atOnce = 10
const largest = 10_000_000
/** For all pages of an import. What is missing then stays where it was, and a link leads there. */
const most = 300
const patience = 45_000

export interface TakenOver {
  /** Clean markup. */
  text: string
  pictures: Map<string, StoredFile>
  /** How many pictures could not be had. */
  missing: number
}

const nameOf = (address: string) => basename(new URL(address).pathname)

/** Takes over pages from outside, one after the other, with their pictures. `read` fetches one of these. */
export function takesOver({ settings }: FastifyInstance, read: (address: string, limit: number) => Promise<Buffer>) {
  const end = Date.now() + patience
  let left = most

  /** Those that can't be had are left out. */
  async function fetchPictures(addresses: string[]): Promise<TakenOver['pictures']> {
    const found: TakenOver['pictures'] = new Map()
    const fetchOne = async (address: string) => {
      const content = await read(address, largest)
      // The rest of it is missing.
      if (content.length >= largest) return
      const claimed = { title: nameOf(address), mimeType: 'image/' }
      found.set(address, await storeFile(settings.dataDir, Readable.from([content]), claimed))
    }
    const wanted = addresses.slice(0, left)
    left -= wanted.length
    for (let at = 0; at < wanted.length && Date.now() < end; at += atOnce) {
      await Promise.allSettled(wanted.slice(at, at + atOnce).map(fetchOne))
    }
    return found
  }

  /** Links go on leading to where the page stood, and its pictures lie here from now on. */
  return async function takeOver(html: string, from: { page: string; pictures: string }): Promise<TakenOver> {
    if (html.length > longestText) throw new Refusal(413, 'The text is too long.')
    await readAhead([html])
    const clean = cleanHtml(html)
    const shown = await pages.picturesOf(clean, from.pictures)
    const pictures = await fetchPictures(shown)
    const places = new Map([...pictures].map(([address, { file }]) => [address, `/${fileFolder}${file}`]))
    const whole = await pages.withPictures(await pages.withWholeLinks(clean, from.page), from.pictures, places)
    await readAhead([whole])
    return { text: cleanHtml(whole), pictures, missing: shown.length - pictures.size }
  }
}

/** Gives a version its pictures. To be called in the transaction that writes it. */
export function keepPictures(
  db: Database,
  { ID, articleID }: Pick<VersionRow, 'ID' | 'articleID'>,
  pictures: TakenOver['pictures'],
  createrID: number,
) {
  for (const [address, stored] of pictures) {
    const poolID = poolFor(db, articlePlace({ ID: articleID }), partOf({ ID }))
    addStored(db, stored, { poolID, title: nameOf(address), createrID })
  }
}
