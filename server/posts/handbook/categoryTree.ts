import type { HandbookCategory } from '../../../api/posts/articles.ts'
import type { RecipientsJson } from '../../../api/common.ts'
import { inherited, saysItself } from '../../../api/house/inheritance.ts'
import type { Database } from '../../core/data/database.ts'
import { findNode, pathTo, readTrees, type TreeNode } from '../../core/house/trees.ts'
import { mayKnowCategory } from './rights.ts'

export const categoryRow = (db: Database, ID: number) => findNode(db, 'handbookCats', ID)

export const rootOf = (db: Database, quorlID: number) =>
  db.get<TreeNode>("SELECT * FROM treeNodes WHERE tree = 'handbookCats' AND quorlID = ? AND parentID IS NULL", quorlID)

/** From the root down to the category itself. */
export const categoryPath = (db: Database, categoryID: number) => pathTo<HandbookCategory>(db, categoryID)

/** Who approves what is written in a category, and how many of them it takes; 0 where nothing waits. */
export function approvalRule(path: HandbookCategory[]): { permission: RecipientsJson | 0 | null; count: number } {
  const node = path.findLast(one => saysItself('approvalPermission', one.approvalPermission))
  const permission = node?.approvalPermission ?? null
  return { permission, count: permission ? Math.max(1, Number(node?.approveCount) || 1) : 0 }
}

const actions = { read: 'readPermission', edit: 'editPermission', approve: 'approvalPermission' }

/** To be called with every change of the tree: writes down whom each category of the quorl lets now. */
export function spreadRights(db: Database, quorlID: number) {
  db.run('DELETE FROM handbookRights WHERE categoryID IN (SELECT ID FROM treeNodes WHERE quorlID = ?)', quorlID)

  function spread(path: HandbookCategory[]) {
    const category = path.at(-1)!
    for (const [action, field] of Object.entries(actions)) {
      const people = inherited<RecipientsJson | 0>(path, field)
      if (people) write(Number(category.ID), action, people)
    }
    for (const child of category.children ?? []) spread([...path, child])
  }
  function write(categoryID: number, action: string, { user = [], group = [] }: RecipientsJson) {
    db.insert('handbookRights', { categoryID, action })
    // People and groups may have gone since they were named.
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
 * What lies in a category that goes moves up, where more people may read. What the category said itself holds on for its
 * contents, so that nobody learns what was kept from her.
 */
export function keepRules(db: Database, categoryID: number) {
  const own: HandbookCategory = JSON.parse(categoryRow(db, categoryID)!.fields)
  const rules = Object.fromEntries(
    Object.values(actions).flatMap(field => (own[field] == null ? [] : [[field, own[field]]])),
  )
  for (const { ID, fields } of db.all<TreeNode>('SELECT * FROM treeNodes WHERE parentID = ?', categoryID)) {
    const said = Object.entries(JSON.parse(fields)).filter(([, value]) => value !== null)
    const count = { approveCount: own.approveCount ?? null }
    db.update('treeNodes', ID, { fields: JSON.stringify({ ...count, ...rules, ...Object.fromEntries(said) }) })
  }
  if (!saysItself('readPermission', own.readPermission)) return
  db.run(
    `INSERT INTO articlePeople (articleID, action, userID, groupID)
     SELECT articles.ID, 'read', userID, groupID FROM articles JOIN handbookRights USING (categoryID)
     WHERE categoryID = ? AND readBase != 2 AND action = 'read' AND (userID IS NULL) != (groupID IS NULL)`,
    categoryID,
  )
  db.run('UPDATE articles SET readBase = 2 WHERE categoryID = ?', categoryID)
}

/** The categories of these quorls that somebody may know of, with those on the way to them. */
export const knownCategories = (db: Database, userID: number, quorlIDs: number[]): Set<number> =>
  new Set(
    db
      .find<{ ID: number }>(
        `WITH RECURSIVE known (ID) AS (
           SELECT ID FROM treeNodes
           WHERE tree = 'handbookCats' AND quorlID IN (SELECT value FROM json_each($quorls)) AND ${mayKnowCategory}
           UNION SELECT parentID FROM known JOIN treeNodes ON treeNodes.ID = known.ID WHERE parentID IS NOT NULL)
         SELECT ID FROM known`,
        { reader: userID, quorls: JSON.stringify(quorlIDs) },
      )
      .map(({ ID }) => ID),
  )
