import type { Database } from '../../core/data/database.ts'
import type { TreeName } from '../../core/house/trees.ts'
import { rootOf } from '../../tasks/categories.ts'
import { cameUp, countEntries, type Asked } from './countedEntries.ts'
import type { Family } from './families.ts'

// Entries are filed by their place, by their type, or in a field of their own by another tree. Where no node fits, people
// type words in its stead.

const ofVersion = (column: string) => `(SELECT ${column} FROM taskVersions WHERE ID = entry.versionID)`
const ofField = (path: string) => `(
  SELECT iif(json_valid(field.value), field.value ->> '${path}', NULL)
  FROM taskVersions, json_each(options, '$.additionalFields') AS field
  WHERE taskVersions.ID = entry.versionID AND field.key IN (SELECT value FROM json_each($fields)) LIMIT 1)`

/** To choose the root says nothing. Words are only read where there is no node. */
const filed = (node: string, words: string) => `(
  SELECT node, iif(node IS NULL, trim(${words}), '') AS words
  FROM (SELECT nullif(${node}, $root) AS node, versionID FROM ${cameUp} AS entry) AS entry)`

const queriesOf = (node: string, words: string) => ({
  /** All words together stand for the root, and no node for what is filed nowhere. */
  nodes: `SELECT treeNodes.ID, name, count(*) AS count
    FROM ${filed(node, words)} LEFT JOIN treeNodes ON treeNodes.ID = coalesce(node, iif(words != '', $root, NULL))
    GROUP BY treeNodes.ID ORDER BY count DESC, folded(name)`,
  words: `SELECT words AS name, count(*) AS count
    FROM ${filed(node, words)} WHERE words != '' GROUP BY words ORDER BY count DESC, folded(name)`,
})
const queries = {
  location: queriesOf('locationID', ofVersion('locExtra')),
  category: queriesOf('categoryID', ofVersion('catExtra')),
  field: queriesOf(ofField('$[0].ID'), ofField('$[0].freetext')),
}

/** By what entries are counted. */
export interface Filing {
  by: keyof typeof queries
  tree: TreeName | undefined
  /** The fields that hold the nodes of this tree. */
  fields: string[]
}

export const byLocation: Filing = { by: 'location', tree: 'locations', fields: [] }

/** By the tree that names their types, or by another one of a tool. */
export function byTree({ list }: Family, treeKey?: string | null): Filing {
  const { tool, tree } = list
  if (!tool || !treeKey || treeKey === tool.categoryTreeKey) return { by: 'category', tree, fields: [] }
  const fields = (tool.additionalFields ?? []).filter(({ type, meta }) => type === 'tree' && meta?.key === treeKey)
  return { by: 'field', tree: `tmToolType_${treeKey}`, fields: fields.map(({ name }) => name) }
}

interface Counted {
  /** None for words, and where neither a node nor words were chosen. */
  ID?: number | null
  name: string | null
  count: number
}

/** The most frequent first. */
export function countFiled(db: Database, asked: Asked, { by, tree, fields }: Filing, what: 'nodes' | 'words') {
  const root = rootOf(db, tree, asked.quorlIDs[0]!)
  return countEntries<Counted>(db, asked, queries[by][what], { root, fields: JSON.stringify(fields) })
}
