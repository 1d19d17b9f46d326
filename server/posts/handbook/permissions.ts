import type { RecipientsJson } from '../../../api/common.ts'
import type { ArticleBase } from '../../../api/posts/articles.ts'
import type { RightsOverview } from '../../../api/rights.ts'
import type { Database } from '../../core/data/database.ts'
import { adminsOf } from '../../core/org/rights.ts'
import { activePeople, type NamedRow } from '../permissions.ts'
import { approversOf } from './rights.ts'
import type { ArticleRow } from './rows.ts'

const namedByCategory = (db: Database, { categoryID }: ArticleRow, action: 'read' | 'edit' | 'approve') =>
  db.all<NamedRow>('SELECT userID, groupID FROM handbookRights WHERE categoryID = ? AND action = ?', categoryID, action)

const namedByArticle = (db: Database, { ID }: ArticleRow, action: 'read' | 'edit') =>
  db.all<NamedRow>('SELECT userID, groupID FROM articlePeople WHERE articleID = ? AND action = ?', ID, action)

const groupsThatMayWrite = (db: Database, { quorlID }: ArticleRow) =>
  db.all<NamedRow>(
    "SELECT NULL AS userID, groupID FROM rights WHERE quorlID = ? AND module = 'handbook' AND action = 'write'",
    quorlID,
  )

// Whether the permissions of the category apply to an article, and those of the article itself: see `ArticleBase`.
const usesCategory = (base: ArticleBase) => base !== 2
const usesOwnPeople = (base: ArticleBase) => base !== 5

function readersOf(db: Database, article: ArticleRow): RecipientsJson {
  const { readBase } = article
  const people: NamedRow[] = []
  if (usesCategory(readBase)) {
    people.push(...namedByCategory(db, article, 'read'))
    // Everybody may read the articles of a category that names nobody.
    if (!people.length) return { all: true }
  }
  if (usesOwnPeople(readBase)) people.push(...namedByArticle(db, article, 'read'))
  return activePeople(db, article, people)
}

function editorsOf(db: Database, article: ArticleRow): RecipientsJson {
  const { editBase } = article
  const people: NamedRow[] = []
  if (usesCategory(editBase)) {
    people.push(...namedByCategory(db, article, 'edit'))
    // If the category names nobody, all who have the right to write articles may edit them.
    if (!people.length) people.push(...groupsThatMayWrite(db, article))
  }
  if (usesOwnPeople(editBase)) people.push(...namedByArticle(db, article, 'edit'))
  return activePeople(db, article, people)
}

/** Returns who may read, edit, approve and delete an article, because of the article itself or its category. */
export function articlePermissions(db: Database, article: ArticleRow): RightsOverview {
  const hasApprovers = namedByCategory(db, article, 'approve').length > 0
  return {
    success: true,
    itemRights: {
      read: readersOf(db, article),
      edit: editorsOf(db, article),
      approve: hasApprovers ? { user: approversOf(db, article).named } : undefined,
      delete: activePeople(db, article, []),
    },
    globalRights: { user: adminsOf(db, article.quorlID) },
  }
}
