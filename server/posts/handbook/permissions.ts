import type { RightsOverview } from '../../../api/rights.ts'
import type { Database } from '../../core/data/database.ts'
import { adminsOf } from '../../core/org/rights.ts'
import { activePeople, type NamedRow } from '../permissions.ts'
import { approversOf } from './rights.ts'
import type { ArticleRow } from './rows.ts'

/** Returns who may read, edit, approve and delete an article, because of the article itself or its category. */
export function articlePermissions(db: Database, article: ArticleRow): RightsOverview {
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
          : activePeople(db, article, [...readers, ...(readBase === 5 ? [] : byArticle('read'))]),
      edit: activePeople(db, article, [
        ...(editBase !== 2 && !editors.length ? writers() : editors),
        ...(editBase === 5 ? [] : byArticle('edit')),
      ]),
      ...(byCategory('approve').length > 0 && { approve: { user: approversOf(db, article).named } }),
      delete: activePeople(db, article, []),
    },
    globalRights: { user: adminsOf(db, quorlID) },
  }
}
