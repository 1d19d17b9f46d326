import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { readFile, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { Readable } from 'node:stream'
import { sessionOf } from '../../core/access.ts'
import { fetchOutside } from '../../core/outside.ts'
import { Refusal } from '../../core/refusal.ts'
import { requireRight } from '../../core/rights.ts'
import { id, record, text } from '../../core/schemas.ts'
import { randomHex } from '../../core/secrets.ts'
import { unixNow } from '../../core/time.ts'
import type { EntryPlace } from '../../entries/entry.ts'
import {
  addFile,
  fileFolder,
  poolFor,
  savedSession,
  sessionFiles,
  type AttachmentRow,
  type Part,
} from '../../entries/files/attachments.ts'
import { filesDir, storeFile, type StoredFile } from '../../entries/files/storedFile.ts'
import { readAhead } from '../../entries/longTexts.ts'
import { cleanHtml } from '../../entries/richText.ts'
import { longestText } from '../postForm.ts'
import { categoryRow } from './categoryTree.ts'
import { picturesOf, readPage, withPictures, withWholeLinks } from './importedPage.ts'
import { knownLanguage } from './languageGroups.ts'
import { writesInCategory } from './rights.ts'
import { articlePlace, articleRow, partOf } from './rows.ts'
import { addArticle, writeText } from './writing.ts'

interface ImportRequest {
  /** Where the pages stood: their links lead there. */
  url: string
  /** Where their pictures lie. */
  fileUrl: string
  categoryID: Id
  ticket: string
  quorlID: Id
}

const mostPages = 50
const mostPictures = 100
const atOnce = 10
const largestPicture = 10_000_000

const isAddress = (address: string) => /^https?:\/\//i.test(address) && URL.canParse(address)

/** Makes an article of each uploaded page, with the pictures that it shows. */
export function importArticles(app: FastifyInstance) {
  const { db, settings } = app
  const address = text(2000, 1)

  /** Those that can't be had are left out. */
  async function fetchPictures(addresses: string[]): Promise<Map<string, StoredFile>> {
    const found = new Map<string, StoredFile>()
    const fetchOne = async (one: string) => {
      const title = basename(new URL(one).pathname)
      const content = await fetchOutside(one, largestPicture)
      found.set(one, await storeFile(settings.dataDir, Readable.from([content]), { title, mimeType: 'image/' }))
    }
    const wanted = addresses.slice(0, mostPictures)
    for (let at = 0; at < wanted.length; at += atOnce) {
      await Promise.allSettled(wanted.slice(at, at + atOnce).map(fetchOne))
    }
    return found
  }

  /** A page with its pictures on the disk, and with links that lead out of it. */
  async function readUpload({ file, title: name }: AttachmentRow, { url, fileUrl }: ImportRequest) {
    const path = join(filesDir(settings.dataDir), file!)
    if ((await stat(path)).size > longestText) throw new Refusal(413, `“${name}” is too long`)
    const { title, text } = readPage(await readFile(path, 'utf8'), name)
    await readAhead([text])
    const clean = cleanHtml(text)
    const pictures = await fetchPictures(picturesOf(clean, fileUrl))
    const places = new Map([...pictures].map(([address, { file }]) => [address, `/${fileFolder}${file}`]))
    const whole = withPictures(withWholeLinks(clean, url), fileUrl, places)
    await readAhead([whole])
    return { title, text: cleanHtml(whole), pictures }
  }

  function keepPictures(place: EntryPlace, part: Part, pictures: Map<string, StoredFile>, createrID: number) {
    for (const [address, { meta, ...stored }] of pictures) {
      addFile(db, {
        ...stored,
        poolID: poolFor(db, place, part),
        ticket: null,
        title: basename(new URL(address).pathname),
        hash: randomHex(),
        meta: JSON.stringify(meta),
        link: null,
        item: null,
        hidden: 0,
        createrID,
        createTime: unixNow(),
      })
    }
  }

  app.post<{ Body: ImportRequest }>(
    '/handbook/import/articles',
    {
      schema: {
        body: record({ url: address, fileUrl: address, categoryID: id, ticket: text(200, 1), quorlID: id }),
      },
    },
    async (request): Promise<Answer> => {
      const { url, fileUrl, ticket, categoryID } = request.body
      const { userID } = sessionOf(request)
      const quorlID = requireRight(request, request.body.quorlID, 'handbook', 'write')
      const category = categoryRow(db, Number(categoryID))
      if (category?.quorlID !== quorlID || !writesInCategory(db, category.ID, userID)) {
        throw new Refusal(403, 'You may not write in this category')
      }
      if (!isAddress(url) || !isAddress(fileUrl)) throw new Refusal(400, 'This is not an address of a page')
      const session = savedSession(db, ticket, userID)
      const files = sessionFiles(db, session).filter(({ file, mimeType }) => file && mimeType === 'text/html')
      if (!files.length) throw new Refusal(400, 'Please upload the pages as HTML files')
      if (files.length > mostPages) throw new Refusal(413, 'These are too many pages at once')

      /** Each page once, also when the answer to the first attempt got lost. */
      const isHere = (hash: string) =>
        !!db.get('SELECT 1 FROM articleVersions WHERE ticket = ? AND createrID = ?', hash, userID)
      const lang = knownLanguage(db, quorlID)
      for (const file of files) {
        const hash = `${session.ticket} ${file.ID}`
        if (isHere(hash)) continue
        const { title, text, pictures } = await readUpload(file, request.body)
        db.transaction(() => {
          if (isHere(hash)) return
          const ID = addArticle(db, { quorlID, categoryID: category.ID, title, lang, createrID: userID })
          writeText(db, articleRow(db, ID)!, { title, text, tags: '', comments: url }, { userID, hash }, true)
          const article = articleRow(db, ID)!
          keepPictures(articlePlace(article), partOf({ ID: article.currentID! }), pictures, userID)
        })
      }
      return { success: true }
    },
  )
}
