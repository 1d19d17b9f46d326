import type { HandbookCategory } from '../../../api/posts/articles.ts'
import type { RecipientsJson } from '../../../api/common.ts'
import { inheritedValue, setsField } from '../../../api/org/inheritance.ts'
import { omitNulls, type Database } from '../../core/data/database.ts'
import { findNode, pathTo, readTrees, type TreeNode } from '../../core/org/trees.ts'
import { maySeeCategorySql } from './rights.ts'

export const categoryRow = (db: Database, ID: number) => findNode(db, 'handbookCats', ID)

export const rootOf = (db: Database, quorlID: number) =>
  db.get<TreeNode>("SELECT * FROM treeNodes WHERE tree = 'handbookCats' AND quorlID = ? AND parentID IS NULL", quorlID)

/** Returns the categories from the root down to this one. */
export const categoryPath = (db: Database, categoryID: number) => pathTo<HandbookCategory>(db, categoryID)

/** Returns who approves articles in a category, and how many approvals they need; 0 if none. */
export function approvalRule(path: HandbookCategory[]): { permission: RecipientsJson | 0 | null; count: number } {
  const category = path.findLast(({ approvalPermission }) => setsField('approvalPermission', approvalPermission))
  const permission = category?.approvalPermission ?? null
  if (!permission) return { permission, count: 0 }
  return { permission, count: Math.max(1, Number(category?.approveCount) || 1) }
}

/** The field of a category that says who may do this with its articles. */
const permissionFields = { read: 'readPermission', edit: 'editPermission', approve: 'approvalPermission' }

/**
 * Stores who has which permission in each category of the hotel, including inherited ones. Call this after each change
 * of the tree.
 */
export function updateCategoryRights(db: Database, quorlID: number) {
  db.run('DELETE FROM handbookRights WHERE categoryID IN (SELECT ID FROM treeNodes WHERE quorlID = ?)', quorlID)
  for (const root of Object.values(readTrees(db, 'handbookCats', [quorlID]))) insertRights(db, [root])
}

/** Inserts the permissions of a category and all categories below it. `path` leads from the root to the category. */
function insertRights(db: Database, path: HandbookCategory[]) {
  const category = path.at(-1)!
  for (const [action, field] of Object.entries(permissionFields)) {
    const people = inheritedValue<RecipientsJson | 0>(path, field)
    if (people) insertPermission(db, Number(category.ID), action, people)
  }
  for (const child of category.children ?? []) insertRights(db, [...path, child])
}

function insertPermission(db: Database, categoryID: number, action: string, { user = [], group = [] }: RecipientsJson) {
  // The row without a user and a group says that the permission is limited, even if nobody is left who has it.
  db.insert('handbookRights', { categoryID, action })
  // Ignore users and groups that were deleted after they had been selected.
  db.run(
    `INSERT INTO handbookRights (categoryID, action, userID)
     SELECT ?, ?, ID FROM users WHERE ID IN (SELECT value FROM json_each(?))`,
    categoryID,
    action,
    JSON.stringify(user.map(Number)),
  )
  db.run(
    `INSERT INTO handbookRights (categoryID, action, groupID)
     SELECT ?, ?, ID FROM groups WHERE ID IN (SELECT value FROM json_each(?))`,
    categoryID,
    action,
    JSON.stringify(group.map(Number)),
  )
}

/**
 * The contents of a deleted category move up, where more users may read them. Copies the permissions of the category to
 * its contents, so that nobody gains access.
 */
export function copyRulesDown(db: Database, categoryID: number) {
  const category: HandbookCategory = JSON.parse(categoryRow(db, categoryID)!.fields)
  const rules: Record<string, unknown> = { approveCount: category.approveCount ?? null }
  for (const field of Object.values(permissionFields)) {
    const isInherited = category[field] === null || category[field] === undefined
    if (!isInherited) rules[field] = category[field]
  }
  for (const subcategory of db.all<TreeNode>('SELECT * FROM treeNodes WHERE parentID = ?', categoryID)) {
    // Rules that the subcategory sets itself stay as they are.
    const ownFields = omitNulls<object>(JSON.parse(subcategory.fields))
    db.update('treeNodes', subcategory.ID, { fields: JSON.stringify({ ...rules, ...ownFields }) })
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
