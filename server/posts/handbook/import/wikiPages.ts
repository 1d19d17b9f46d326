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
  const pending = versionRow(db, article.pendingID)
  const isFree =
    !pending ||
    (pending.approval === 'declined' && pending.createrID !== userID) ||
    (isFromWiki(pending) && seesVersion(pending, relationTo(db, article, userID), userID))
  return isFree && mayEdit(db, article, userID)
}

/**
 * Imports wiki pages into a category. If a page was imported before and has changed in the wiki since, its article gets
 * a new version, even if users have edited it.
 */
export async function importPages(app: FastifyInstance, wiki: Wiki, target: Target, pages: WikiPage[]) {
  const { db } = app
  const { quorlID, categoryID, userID } = target
  const importPage = createImporter(app, wiki.read)
  const result = { created: 0, changed: 0, waiting: 0, missing: 0, left: [] as string[] }

  const find = ({ id }: WikiPage) =>
    db.get<PageRow>('SELECT * FROM wikiPages WHERE categoryID = ? AND pageID = ?', categoryID, id)

  function planPage(page: WikiPage, digest: string): 'created' | 'changed' | 'left' | 'same' {
    const existing = find(page)
    if (!existing) return 'created'
    if (existing.digest === digest) return 'same'
    return mayUpdate(db, articleRow(db, existing.articleID)!, userID) ? 'changed' : 'left'
  }

  function write(page: WikiPage, digest: string, { text, pictures, missing }: ImportedContent) {
    const title = titleOf(page)
    const lang = articleLanguage(db, quorlID)
    const articleID = find(page)?.articleID ?? addArticle(db, { quorlID, categoryID, title, lang, createrID: userID })
    const before = articleRow(db, articleID)!
    const previous = [before.pendingID, before.currentID].flatMap(ID => versionRow(db, ID) ?? [])
    // Ignore the tags of a colleague's declined version.
    const tags = previous.find(one => one.approval !== 'declined' || one.createrID === userID)?.tags ?? ''
    const content = { title, text, tags, comments: page.url }
    const formerText = previous.map(one => textOf(db, one)).join()
    const version = versionRow(db, saveText(db, before, content, { userID, hash: ticketPrefix + digest }, true))!
    removeOldPictures(version, formerText, text)
    addPictures(db, version, pictures, userID)
    if (version.approval === 'pending') result.waiting++
    result.missing += missing
    db.run(
      `INSERT INTO wikiPages (articleID, categoryID, pageID, digest) VALUES (?, ?, ?, ?)
       ON CONFLICT (articleID) DO UPDATE SET digest = excluded.digest`,
      articleID,
      categoryID,
      page.id,
      digest,
    )
  }

  /** A new version starts with the files of the previous one. Removes those that only the previous text has shown. */
  function removeOldPictures(version: VersionRow, formerText: string, text: string) {
    const pool = findPool(db, articleRef({ ID: version.articleID }), partOf(version))
    if (!pool) return
    db.run(
      'DELETE FROM attachments WHERE poolID = ? AND instr(?, file) > 0 AND instr(?, file) = 0',
      pool.ID,
      formerText,
      text,
    )
  }

  for (const page of pages) {
    const digest = hashOf(JSON.stringify([page.title, page.html, page.url]))
    const isWanted = ['created', 'changed'].includes(planPage(page, digest))
    const content = isWanted
      ? await importPage(page.html, { page: page.url, pictures: page.url }).catch(skipRejected)
      : undefined
    db.transaction(() => {
      // Somebody may have edited the article while the pictures were downloaded.
      const now = planPage(page, digest)
      if (now !== 'same' && (now === 'left' || !content)) return void result.left.push(titleOf(page))
      if (now !== 'same') {
        write(page, digest, content!)
        result[now]++
      }
      db.run(
        'UPDATE wikiPages SET isInactive = 0 WHERE categoryID = ? AND pageID = ? AND isInactive = 1',
        categoryID,
        page.id,
      )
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
