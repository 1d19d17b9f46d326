import type { RightsOverview } from '../../../api/rights.ts'
import type { Database } from '../../core/data/database.ts'
import { adminsOf } from '../../core/house/rights.ts'
import { named, type NamedRow } from '../whoMay.ts'
import { approversOf } from './rights.ts'
import type { ArticleRow } from './rows.ts'

/** Who may do what with an article: those whom it names itself, and those whom its category lets. */
export function whoMay(db: Database, article: ArticleRow): RightsOverview {
  const { ID, quorlID, categoryID, readBase, editBase } = article
  const byCategory = (action: string) =>
    db.all<NamedRow>(
      'SELECT userID, groupID FROM handbookRights WHERE categoryID = ? AND action = ?',
      categoryID,
      action,
    )
  const byArticle = (action: string) =>
    db.all<NamedRow>('SELECT userID, groupID FROM articlePeople WHERE articleID = ? AND action = ?', ID, action)
  const writers = () =>
    db.all<NamedRow>(
      "SELECT NULL AS userID, groupID FROM rights WHERE quorlID = ? AND module = 'handbook' AND action = 'write'",
      quorlID,
    )

  const readers = readBase === 2 ? [] : byCategory('read')
  const editors = editBase === 2 ? [] : byCategory('edit')
  return {
    success: true,
    itemRights: {
      read:
        readBase !== 2 && !readers.length
          ? { all: true }
          : named(db, article, [...readers, ...(readBase === 5 ? [] : byArticle('read'))]),
      edit: named(db, article, [
        ...(editBase !== 2 && !editors.length ? writers() : editors),
        ...(editBase === 5 ? [] : byArticle('edit')),
      ]),
      ...(byCategory('approve').length > 0 && { approve: { user: approversOf(db, article).named } }),
      delete: named(db, article, []),
    },
    globalRights: { user: adminsOf(db, quorlID) },
  }
}
