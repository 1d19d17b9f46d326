import type { Database } from '../../core/data/database.ts'
import type { Entry } from '../../entries/entry.ts'
import type { EntryKind } from '../../entries/entryKind.ts'
import { deleteEntryData } from '../../entries/readers.ts'
import { plainText } from '../../entries/richText.ts'
import type { SearchItem } from '../../entries/searchable.ts'
import { approvalRule, categoryPath } from './categoryTree.ts'
import { listRecords } from './records.ts'
import { articleRights, mayRead, relationTo, readersOf, seesVersion } from './rights.ts'
import { articleRef, articleRow, versionRow, type ArticleRow } from './rows.ts'
import { isListedSql } from './wikiRows.ts'

const rowsOf = (db: Database, IDs: number[]) => IDs.map(ID => articleRow(db, ID)!)

const versionIn = (part: string) => Number(/^version\/(\d+)$/.exec(part)?.[1] ?? 0)

/** Whether the user may open the files of this part of the article, usually a version. */
function mayOpenFiles(db: Database, article: ArticleRow, userID: number, part: string): boolean {
  const versionID = versionIn(part)
  if (!versionID) return true
  const version = versionRow(db, versionID)
  if (!version) return false
  return seesVersion(version, relationTo(db, article, userID), userID)
}

/** Whether this part of the article is a version that somebody has approved. */
function isApprovedVersion(db: Database, article: ArticleRow, part: string): boolean {
  if (article.isTemplate) return false
  const version = versionRow(db, versionIn(part))
  if (version?.approval !== 'approved') return false
  // If the category needs no approvals, every version has this state from the beginning.
  const { count } = approvalRule(categoryPath(db, article.categoryID))
  return count > 0
}

/** Describes an article for the code that all kinds of entries share. */
export function articleEntry(db: Database, article: ArticleRow): Entry {
  const { ID, quorlID, title, createrID, createTime } = article
  return {
    ...articleRef(article),
    itemType: 'article',
    quorlID,
    title,
    createrID,
    createTime,
    mayRead: userID => mayRead(db, ID, userID),
    mayOpenFilesOf: (userID, part) => mayOpenFiles(db, article, userID, part),
    isApprovedPart: part => isApprovedVersion(db, article, part),
    rights(userID) {
      const { edit } = articleRights(relationTo(db, article, userID))
      return { comment: false, edit, close: false }
    },
    getRecipients: () => readersOf(db, article),
    getParticipants: () => [createrID],
  }
}

/** Deletes an article with all of its data. Call this inside a transaction. */
export function removeArticle(db: Database, ID: number) {
  deleteEntryData(db, { kind: 'article', ID })
  db.run('DELETE FROM articles WHERE ID = ?', ID)
}

/** Returns published articles for the search. `neededLength` is how many characters the caller needs of each text. */
function loadSearchItems(db: Database, IDs: number[], neededLength?: number): SearchItem[] {
  const articles = db.all<ArticleRow & { text: string; tags: string }>(
    `SELECT articles.*, text, tags FROM articles JOIN articleVersions ON articleVersions.ID = currentID
     WHERE isPublished = 1 AND isTemplate = 0 AND ${isListedSql} AND articles.ID IN (SELECT value FROM json_each(?))`,
    JSON.stringify(IDs),
  )
  return articles.map(({ ID, quorlID, createTime, title, tags, text }) => ({
    ID,
    dayID: 0,
    quorlIDs: [quorlID],
    list: 'article',
    time: createTime,
    title,
    codes: [`#${ID}`],
    names: tags.split(','),
    texts: [plainText(text, neededLength)],
  }))
}

/** Describes articles for files, notifications, templates and the search. */
export const articleKind: EntryKind = {
  name: 'article',
  attachmentBase: 'article/attachement',
  search: {
    searchItems: loadSearchItems,
    listRecords(db, userID, entries) {
      const IDs = entries.map(({ ID }) => ID)
      return listRecords(db, rowsOf(db, IDs), userID)
    },
    hitFields: (db, entries) =>
      entries.map(({ ID }) => {
        const { categoryID, lang, langGroup, title } = articleRow(db, ID)!
        return { categoryID, lang, langGroup, curentVersion: { title } }
      }),
  },

  content: {
    isHidden: (db, ID) => !!articleRow(db, ID)?.isTemplate,
    records(db, userID, IDs) {
      const rows = rowsOf(db, IDs)
      return listRecords(db, rows, userID).map((record, index) => ({ ...record, title: rows[index]!.title }))
    },
    remove: removeArticle,
    editTime: (db, ID) => articleRow(db, ID)?.lastChange,
  },

  find(db, ID) {
    const article = articleRow(db, ID)
    return article && articleEntry(db, article)
  },
}
