import type { HandbookCategory } from '../../../api/posts/articles.ts'
import type { RecipientsJson } from '../../../api/common.ts'
import { inheritedValue, setsField } from '../../../api/org/inheritance.ts'
import type { Database } from '../../core/data/database.ts'
import { findNode, pathTo, readTrees, type TreeNode } from '../../core/org/trees.ts'
import { maySeeCategorySql } from './rights.ts'

export const categoryRow = (db: Database, ID: number) => findNode(db, 'handbookCats', ID)

export const rootOf = (db: Database, quorlID: number) =>
  db.get<TreeNode>("SELECT * FROM treeNodes WHERE tree = 'handbookCats' AND quorlID = ? AND parentID IS NULL", quorlID)

/** Returns the categories from the root down to this one. */
export const categoryPath = (db: Database, categoryID: number) => pathTo<HandbookCategory>(db, categoryID)

/** Returns who approves articles in a category, and how many approvals they need; 0 if none. */
export function approvalRule(path: HandbookCategory[]): { permission: RecipientsJson | 0 | null; count: number } {
  const node = path.findLast(one => setsField('approvalPermission', one.approvalPermission))
  const permission = node?.approvalPermission ?? null
  return { permission, count: permission ? Math.max(1, Number(node?.approveCount) || 1) : 0 }
}

const actions = { read: 'readPermission', edit: 'editPermission', approve: 'approvalPermission' }

/**
 * Stores who has which permission in each category of the hotel, including inherited ones. Call this after each change
 * of the tree.
 */
export function updateCategoryRights(db: Database, quorlID: number) {
  db.run('DELETE FROM handbookRights WHERE categoryID IN (SELECT ID FROM treeNodes WHERE quorlID = ?)', quorlID)

  function spread(path: HandbookCategory[]) {
    const category = path.at(-1)!
    for (const [action, field] of Object.entries(actions)) {
      const people = inheritedValue<RecipientsJson | 0>(path, field)
      if (people) write(Number(category.ID), action, people)
    }
    for (const child of category.children ?? []) spread([...path, child])
  }
  function write(categoryID: number, action: string, { user = [], group = [] }: RecipientsJson) {
    db.insert('handbookRights', { categoryID, action })
    // Ignore users and groups that were deleted after they had been selected.
    for (const [key, table, IDs] of [
      ['userID', 'users', user],
      ['groupID', 'groups', group],
    ] as const) {
      db.run(
        `INSERT INTO handbookRights (categoryID, action, ${key})
         SELECT ?, ?, ID FROM ${table} WHERE ID IN (SELECT value FROM json_each(?))`,
        categoryID,
        action,
        JSON.stringify(IDs.map(Number)),
      )
    }
  }
  for (const root of Object.values(readTrees(db, 'handbookCats', [quorlID]))) spread([root])
}

/**
 * The contents of a deleted category move up, where more users may read them. Copies the permissions of the category to
 * its contents, so that nobody gains access.
 */
export function copyRulesDown(db: Database, categoryID: number) {
  const category: HandbookCategory = JSON.parse(categoryRow(db, categoryID)!.fields)
  const rules = Object.fromEntries(
    Object.values(actions).flatMap(field => (category[field] == null ? [] : [[field, category[field]]])),
  )
  for (const { ID, fields } of db.all<TreeNode>('SELECT * FROM treeNodes WHERE parentID = ?', categoryID)) {
    const ownFields = Object.entries(JSON.parse(fields)).filter(([, value]) => value !== null)
    const count = { approveCount: category.approveCount ?? null }
    db.update('treeNodes', ID, { fields: JSON.stringify({ ...count, ...rules, ...Object.fromEntries(ownFields) }) })
  }
  if (!setsField('readPermission', category.readPermission)) return
  db.run(
    `INSERT INTO articlePeople (articleID, action, userID, groupID)
     SELECT articles.ID, 'read', userID, groupID FROM articles JOIN handbookRights USING (categoryID)
     WHERE categoryID = ? AND readBase != 2 AND action = 'read' AND (userID IS NULL) != (groupID IS NULL)`,
    categoryID,
  )
  db.run('UPDATE articles SET readBase = 2 WHERE categoryID = ?', categoryID)
}

/** Returns the categories of these hotels that the user may see, including those above them. */
export const visibleCategories = (db: Database, userID: number, quorlIDs: number[]): Set<number> =>
  new Set(
    db
      .find<{ ID: number }>(
        `WITH RECURSIVE known (ID) AS (
           SELECT ID FROM treeNodes
           WHERE tree = 'handbookCats' AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${maySeeCategorySql}
           UNION SELECT parentID FROM known JOIN treeNodes ON treeNodes.ID = known.ID WHERE parentID IS NOT NULL)
         SELECT ID FROM known`,
        { reader: userID, quorls: JSON.stringify(quorlIDs) },
      )
      .map(({ ID }) => ID),
  )
