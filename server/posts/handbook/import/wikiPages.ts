import type { FastifyInstance } from 'fastify'
import { hashOf } from '../../../core/accounts/secrets.ts'
import type { Database } from '../../../core/data/database.ts'
import { HttpError } from '../../../core/httpError.ts'
import { findPool } from '../../../entries/files/attachments.ts'
import { addPictures, createImporter, type ImportedContent } from './importedPictures.ts'
import { articleLanguage } from '../languageGroups.ts'
import { articleRights, mayRead, relationTo, seesVersion } from '../rights.ts'
import { articleRef, articleRow, partOf, textOf, versionRow, type ArticleRow, type VersionRow } from '../rows.ts'
import { addArticle, saveText } from '../saveText.ts'
import type { Wiki, WikiPage } from './wiki.ts'

interface Target {
  quorlID: number
  categoryID: number
  userID: number
}

interface PageRow {
  articleID: number
  pageID: string
  digest: string
  isInactive: 0 | 1
}

export const pagesIn = (db: Database, categoryID: number) =>
  db.all<PageRow>('SELECT * FROM wikiPages WHERE categoryID = ? ORDER BY articleID', categoryID)

const ticketPrefix = 'wiki '
const isFromWiki = ({ ticket }: VersionRow) => !!ticket?.startsWith(ticketPrefix)

export const mayEdit = (db: Database, article: ArticleRow, userID: number): boolean =>
  mayRead(db, article.ID, userID) && articleRights(relationTo(db, article, userID)).edit

/** Whether an import may add a version. Pending changes of a colleague must stay as they are. */
function mayUpdate(db: Database, article: ArticleRow, userID: number): boolean {
  if (!mayEdit(db, article, userID)) return false
  const pending = versionRow(db, article.pendingID)
  if (!pending) return true
  const isDeclinedByOther = pending.approval === 'declined' && pending.createrID !== userID
  return isDeclinedByOther || (isFromWiki(pending) && seesVersion(pending, relationTo(db, article, userID), userID))
}

const findPage = (db: Database, categoryID: number, { id }: WikiPage) =>
  db.get<PageRow>('SELECT * FROM wikiPages WHERE categoryID = ? AND pageID = ?', categoryID, id)

/** Returns what an import does with a page: "left" means that the user may not change its article now. */
function planPage(
  db: Database,
  { categoryID, userID }: Target,
  page: WikiPage,
  digest: string,
): 'created' | 'changed' | 'left' | 'same' {
  const existingPage = findPage(db, categoryID, page)
  if (!existingPage) return 'created'
  if (existingPage.digest === digest) return 'same'
  return mayUpdate(db, articleRow(db, existingPage.articleID)!, userID) ? 'changed' : 'left'
}

/** Stores a page as a new version of its article, and creates the article if there is none. Returns the version. */
function storePage(
  db: Database,
  { quorlID, categoryID, userID }: Target,
  page: WikiPage,
  digest: string,
  { text, pictures }: ImportedContent,
): VersionRow {
  const title = titleOf(page)
  const lang = articleLanguage(db, quorlID)
  const existingID = findPage(db, categoryID, page)?.articleID
  const articleID = existingID ?? addArticle(db, { quorlID, categoryID, title, lang, createrID: userID })
  const article = articleRow(db, articleID)!
  const previousVersions = [article.pendingID, article.currentID]
    .map(ID => versionRow(db, ID))
    .filter(version => version !== undefined)
  const previousText = previousVersions.map(version => textOf(db, version)).join()
  // Keep the tags, but ignore those of a colleague's declined version.
  const taggedVersion = previousVersions.find(
    ({ approval, createrID }) => approval !== 'declined' || createrID === userID,
  )
  const content = { title, text, tags: taggedVersion?.tags ?? '', comments: page.url }
  const versionID = saveText(db, article, content, { userID, hash: ticketPrefix + digest }, { getsNewNumber: true })

  const version = versionRow(db, versionID)!
  removeOldPictures(db, version, previousText, text)
  addPictures(db, version, pictures, userID)
  db.run(
    `INSERT INTO wikiPages (articleID, categoryID, pageID, digest) VALUES (?, ?, ?, ?)
     ON CONFLICT (articleID) DO UPDATE SET digest = excluded.digest`,
    articleID,
    categoryID,
    page.id,
    digest,
  )
  return version
}

/** A new version starts with the files of the previous one. Removes those that only the previous text has shown. */
function removeOldPictures(db: Database, version: VersionRow, previousText: string, text: string) {
  const pool = findPool(db, articleRef({ ID: version.articleID }), partOf(version))
  if (!pool) return
  db.run(
    'DELETE FROM attachments WHERE poolID = ? AND instr(?, file) > 0 AND instr(?, file) = 0',
    pool.ID,
    previousText,
    text,
  )
}

/** Records that the wiki has a page, which it may have removed before. */
const markActive = (db: Database, categoryID: number, page: WikiPage) =>
  db.run(
    'UPDATE wikiPages SET isInactive = 0 WHERE categoryID = ? AND pageID = ? AND isInactive = 1',
    categoryID,
    page.id,
  )

/**
 * Imports wiki pages into a category. If a page was imported before and has changed in the wiki since, its article gets
 * a new version, even if users have edited it.
 */
export async function importPages(app: FastifyInstance, wiki: Wiki, target: Target, pages: WikiPage[]) {
  const { db } = app
  const { categoryID } = target
  const importPage = createImporter(app, wiki.read)
  // `waiting` counts the articles that need approval, `missing` the pictures that couldn't be downloaded, and `left`
  // contains the titles of the pages that weren't imported.
  const result = { created: 0, changed: 0, waiting: 0, missing: 0, left: [] as string[] }

  for (const page of pages) {
    const digest = hashOf(JSON.stringify([page.title, page.html, page.url]))
    const isWanted = ['created', 'changed'].includes(planPage(db, target, page, digest))
    const content = isWanted
      ? await importPage(page.html, { page: page.url, pictures: page.url }).catch(skipRejected)
      : undefined
    db.transaction(() => {
      // Plan again: somebody may have edited the article while the pictures were downloaded.
      const plan = planPage(db, target, page, digest)
      if (plan === 'same') {
        markActive(db, categoryID, page)
        return
      }
      if (plan === 'left' || !content) {
        result.left.push(titleOf(page))
        return
      }
      const version = storePage(db, target, page, digest, content)
      markActive(db, categoryID, page)
      result[plan]++
      if (version.approval === 'pending') result.waiting++
      result.missing += content.missing
    })
  }
  return result
}

const titleOf = ({ title, id }: WikiPage) => title.replace(/\s+/g, ' ').trim().slice(0, 250) || id

/** Ignores the error of a page that can't be imported, so that the import continues with the other pages. */
function skipRejected(error: unknown) {
  if (!(error instanceof HttpError)) throw error
  return undefined
}
