/*
 * Handles the request that turns uploaded HTML pages into handbook articles. It first checks the
 * category, the two addresses and the upload session, and writes no article before these checks
 * have passed. Then it takes the pages one by one: each is read, decoded and parsed, gets its
 * pictures, and is saved in a transaction of its own. An error therefore ends the request but
 * keeps the articles saved before it, and a new request with the same ticket skips those.
 */
import type { ImportAnswer, ImportArticlesRequest } from '../../../../api/posts/articles.ts'
import type { Id } from '../../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { requireRight } from '../../../core/org/rights.ts'
import type { Database } from '../../../core/data/database.ts'
import { sessionOf } from '../../../core/org/access.ts'
import { HttpError } from '../../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema } from '../../../core/requests/schemas.ts'
import { textsForRequest, type Texts } from '../../../core/texts.ts'
import type { AttachmentRow } from '../../../entries/files/attachments.ts'
import { requireSavedSession, sessionFiles, type UploadSession } from '../../../entries/files/uploadSessions.ts'
import { filesDir } from '../../../entries/files/storedFile.ts'
import { maxTextLength } from '../../../entries/richText.ts'
import { categoryRow } from '../categoryTree.ts'
import { decodePage } from './importedPage.ts'
import { addPictures, pages, createImporter } from './importedPictures.ts'
import { articleLanguage } from '../languageGroups.ts'
import { writesInCategory } from '../rights.ts'
import { articleRow, versionRow } from '../rows.ts'
import { readPicture } from './wiki.ts'
import { addArticle, saveText } from '../saveText.ts'

const maxPages = 50

const isAddress = (address: string) => /^https?:\/\//i.test(address) && URL.canParse(address)

/** Returns the category into which articles are imported, or throws if the user may not write there. */
export function requireTargetCategory(
  request: FastifyRequest,
  { quorlID, categoryID }: { quorlID: Id; categoryID: Id },
) {
  const { db } = request.server
  const ownQuorlID = requireRight(request, quorlID, 'handbook', 'write')
  const category = categoryRow(db, Number(categoryID))
  // An unknown category gives undefined and ends in the same 403 as one of another quorl. The
  // order matters, since `category.ID` can only be read after the first comparison.
  if (category?.quorlID !== ownQuorlID || !writesInCategory(db, category.ID, sessionOf(request).userID)) {
    throw new HttpError(403, 'You don’t have permission to write in this category.')
  }
  return category
}

/** Returns the pages that the user has uploaded with this session, or throws if there are other files among them. */
function requirePages(db: Database, session: UploadSession): AttachmentRow[] {
  const files = sessionFiles(db, session)
  const isPage = ({ file, mimeType }: AttachmentRow) => file && mimeType === 'text/html'
  // The length is checked separately, because `every()` is true for an empty list. A single file
  // of another type rejects the whole upload.
  if (!files.length || !files.every(isPage)) throw new HttpError(400, 'Please upload the pages as HTML files')
  if (files.length > maxPages) throw new HttpError(413, 'Too many pages at once')
  return files
}

async function readUploadedPage(dataDir: string, { file, title }: AttachmentRow, { t }: Texts) {
  // `file` can't be empty here, because requirePages() has refused such rows.
  const path = join(filesDir(dataDir), file!)
  const { size } = await stat(path)
  // Compares the size before reading, so that a file over the limit isn't loaded into memory.
  // These are bytes, so a page with many multi-byte characters reaches the limit with fewer
  // characters. The importer later checks the length of the text itself.
  if (size > maxTextLength) throw new HttpError(413, t('%name is too long', 'handbook', { '%name': title }))
  // Decoding happens in this thread, parsing in the worker. The title of the attachment is the
  // fallback for a page without a title or headline.
  return pages.readPage(decodePage(await readFile(path)), title)
}

/** Creates an article from each uploaded page, with the pictures that it shows. */
export function articleImportRoutes(app: FastifyInstance) {
  const { db, settings } = app
  const address = stringSchema(2000, 1)

  app.post(
    '/handbook/import/articles',
    {
      schema: {
        body: objectSchema<ImportArticlesRequest>({
          url: address,
          fileUrl: address,
          categoryID: idSchema,
          ticket: stringSchema(200, 1),
          quorlID: idSchema,
        }),
      },
    },
    async (request): Promise<ImportAnswer> => {
      const { url, fileUrl, ticket } = request.body
      const { userID } = sessionOf(request)
      // From here on, the IDs come from the checked category and not from the request body.
      const { ID: categoryID, quorlID } = requireTargetCategory(request, request.body)
      if (!isAddress(url) || !isAddress(fileUrl)) throw new HttpError(400, 'This isn’t a valid web address.')
      const session = requireSavedSession(db, ticket, userID)
      const files = requirePages(db, session)

      /** Whether an earlier attempt, whose response got lost, has already created this article. */
      const isImported = (hash: string) =>
        !!db.get('SELECT 1 FROM articleVersions WHERE ticket = ? AND createrID = ?', hash, userID)
      const lang = articleLanguage(db, quorlID)
      const texts = textsForRequest(request)
      // Create this once per request: its time limit starts now, and its picture limit is shared
      // by the pages. An importer per page would grant 300 pictures and 45 seconds to each of
      // them.
      const importPage = createImporter(app, readPicture)
      // `waiting` counts the articles that need approval, and `missing` the pictures that couldn't be downloaded.
      const result = { created: files.length, waiting: 0, missing: 0 }
      for (const file of files) {
        // Identifies a file within its upload: ticket `abc` and file 7 give `abc 7`. Repeating the
        // request finds the same value again, while uploading the page anew under another ticket
        // creates a second article.
        const hash = `${session.ticket} ${file.ID}`
        // Skipped pages stay in `created`, which started with the number of files: if 1 of 3
        // already exists, the answer is still 3. `waiting` and `missing` leave them out.
        if (isImported(hash)) continue
        const { title, text: html } = await readUploadedPage(settings.dataDir, file, texts)
        // Links are resolved against `url`, but pictures against `fileUrl`. The slow downloads
        // have to finish before the transaction, whose callback is synchronous.
        const { text, pictures, missing } = await importPage(html, { page: url, pictures: fileUrl })
        // Article, text and pictures are saved together or not at all, so a repeated request can't
        // find an article that is half done.
        db.transaction(() => {
          // Another attempt may have created it while the pictures were downloaded.
          if (isImported(hash)) return
          const ID = addArticle(db, { quorlID, categoryID, title, lang, createrID: userID })
          saveText(
            db,
            articleRow(db, ID)!,
            { title, text, tags: '', comments: url },
            { userID, hash },
            { getsNewNumber: true },
          )
          // Reads the row again, because the one passed to saveText() was loaded before the new
          // version existed.
          const { currentID, isPublished } = articleRow(db, ID)!
          addPictures(db, versionRow(db, currentID)!, pictures, userID)
          if (!isPublished) result.waiting++
          result.missing += missing
        })
      }
      return { success: true, ...result }
    },
  )
}
