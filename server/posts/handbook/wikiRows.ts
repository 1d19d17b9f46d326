import type { Database } from '../../core/data/database.ts'

/** SQL condition for a row of `articles`: whether lists and the search contain the article. */
export const isListedSql = `(articles.ID NOT IN (SELECT articleID FROM wikiPages WHERE isInactive = 1)
  OR articles.quorlID IN (SELECT quorlID FROM showsInactive))`

/** Whether the article was imported from a wiki that no longer has it. */
export const isInactive = (db: Database, articleID: number) =>
  !!db.get('SELECT 1 FROM wikiPages WHERE articleID = ? AND isInactive = 1', articleID)

/** Moves pages imported from a wiki to another category. Pages that are already in the new category are left out. */
export function moveWikiPages(db: Database, from: number, to: number) {
  for (const table of ['wikiPages', 'wikiTags']) {
    db.run(`UPDATE OR IGNORE ${table} SET categoryID = ? WHERE categoryID = ?`, to, from)
  }
}
