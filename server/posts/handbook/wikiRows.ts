import type { Database } from '../../core/data/database.ts'

/** SQL that tells whether lists and the search have a row of `articles`. */
export const isListed = `(articles.ID NOT IN (SELECT articleID FROM wikiPages WHERE isInactive = 1)
  OR articles.quorlID IN (SELECT quorlID FROM showsInactive))`

/** The wiki, from which it came, no longer has it. */
export const isInactive = (db: Database, articleID: number) =>
  !!db.get('SELECT 1 FROM wikiPages WHERE articleID = ? AND isInactive = 1', articleID)

/** With the category that they were imported into. What the next one has already stays with that. */
export function moveWikiPages(db: Database, from: number, to: number) {
  for (const table of ['wikiPages', 'wikiTags']) {
    db.run(`UPDATE OR IGNORE ${table} SET categoryID = ? WHERE categoryID = ?`, to, from)
  }
}
