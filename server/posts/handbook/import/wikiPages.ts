import type { FastifyInstance } from 'fastify'
import { hashOf } from '../../../core/accounts/secrets.ts'
import type { Database } from '../../../core/data/database.ts'
import { Refusal } from '../../../core/refusal.ts'
import { findPool } from '../../../entries/files/attachments.ts'
import { keepPictures, takesOver, type TakenOver } from './importedPictures.ts'
import { knownLanguage } from '../languageGroups.ts'
import { articleRights, mayRead, partIn, seesVersion } from '../rights.ts'
import { articlePlace, articleRow, partOf, textOf, versionRow, type ArticleRow, type VersionRow } from '../rows.ts'
import { addArticle, writeText } from '../writing.ts'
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

const mark = 'wiki '
const isFromWiki = ({ ticket }: VersionRow) => !!ticket?.startsWith(mark)

export const mayEdit = (db: Database, article: ArticleRow, userID: number): boolean =>
  mayRead(db, article.ID, userID) && articleRights(partIn(db, article, userID)).edit

/** What a colleague has written and nobody has decided about stays as it is. */
function mayWriteOver(db: Database, article: ArticleRow, userID: number): boolean {
  const pending = versionRow(db, article.pendingID)
  const isFree =
    !pending ||
    (pending.approval === 'declined' && pending.createrID !== userID) ||
    (isFromWiki(pending) && seesVersion(pending, partIn(db, article, userID), userID))
  return isFree && mayEdit(db, article, userID)
}

/**
 * Gives a category these pages. One that it has already gets a new version where the wiki says something else than the
 * last time, whatever people have made of the article since.
 */
export async function bringPages(app: FastifyInstance, wiki: Wiki, target: Target, pages: WikiPage[]) {
  const { db } = app
  const { quorlID, categoryID, userID } = target
  const takeOver = takesOver(app, wiki.read)
  const came = { created: 0, changed: 0, waiting: 0, missing: 0, left: [] as string[] }

  const find = ({ id }: WikiPage) =>
    db.get<PageRow>('SELECT * FROM wikiPages WHERE categoryID = ? AND pageID = ?', categoryID, id)

  function plan(page: WikiPage, digest: string): 'created' | 'changed' | 'left' | 'same' {
    const known = find(page)
    if (!known) return 'created'
    if (known.digest === digest) return 'same'
    return mayWriteOver(db, articleRow(db, known.articleID)!, userID) ? 'changed' : 'left'
  }

  function write(page: WikiPage, digest: string, { text, pictures, missing }: TakenOver) {
    const title = titleOf(page)
    const lang = knownLanguage(db, quorlID)
    const articleID = find(page)?.articleID ?? addArticle(db, { quorlID, categoryID, title, lang, createrID: userID })
    const before = articleRow(db, articleID)!
    const former = [before.pendingID, before.currentID].flatMap(ID => versionRow(db, ID) ?? [])
    // What a colleague has written, and was declined, has no part in it.
    const tags = former.find(one => one.approval !== 'declined' || one.createrID === userID)?.tags ?? ''
    const content = { title, text, tags, comments: page.url }
    const formerText = former.map(one => textOf(db, one)).join()
    const version = versionRow(db, writeText(db, before, content, { userID, hash: mark + digest }, true))!
    leavePictures(version, formerText, text)
    keepPictures(db, version, pictures, userID)
    if (version.approval === 'pending') came.waiting++
    came.missing += missing
    db.run(
      `INSERT INTO wikiPages (articleID, categoryID, pageID, digest) VALUES (?, ?, ?, ?)
       ON CONFLICT (articleID) DO UPDATE SET digest = excluded.digest`,
      articleID,
      categoryID,
      page.id,
      digest,
    )
  }

  /** A new version begins with the files of the former one, also with those that only its text has shown. */
  function leavePictures(version: VersionRow, formerText: string, text: string) {
    const pool = findPool(db, articlePlace({ ID: version.articleID }), partOf(version))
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
    const isWanted = ['created', 'changed'].includes(plan(page, digest))
    const taken = isWanted
      ? await takeOver(page.html, { page: page.url, pictures: page.url }).catch(refused)
      : undefined
    db.transaction(() => {
      // While its pictures came, somebody else may have written there.
      const now = plan(page, digest)
      if (now !== 'same' && (now === 'left' || !taken)) return void came.left.push(titleOf(page))
      if (now !== 'same') {
        write(page, digest, taken!)
        came[now]++
      }
      db.run(
        'UPDATE wikiPages SET isInactive = 0 WHERE categoryID = ? AND pageID = ? AND isInactive = 1',
        categoryID,
        page.id,
      )
    })
  }
  return came
}

const titleOf = ({ title, id }: WikiPage) => title.replace(/\s+/g, ' ').trim().slice(0, 250) || id

/** One page that can't be taken over doesn't keep the others out. */
function refused(error: unknown) {
  if (!(error instanceof Refusal)) throw error
  return undefined
}
