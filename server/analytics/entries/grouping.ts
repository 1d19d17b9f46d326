import type { Database } from '../../core/data/database.ts'
import type { TreeName } from '../../core/org/trees.ts'
import { rootNodeID } from '../../tasks/categories.ts'
import { createdSql, queryEntries, type EntrySelection } from './queryEntries.ts'
import type { Family } from './families.ts'

// Entries are grouped by location, by type, or by another tree in a custom field. If no node fits, users enter free
// text instead.

const versionColumnSql = (column: string) => `(SELECT ${column} FROM taskVersions WHERE ID = entry.versionID)`
const fieldValueSql = (path: string) => `(
  SELECT iif(json_valid(field.value), field.value ->> '${path}', NULL)
  FROM taskVersions, json_each(options, '$.additionalFields') AS field
  WHERE taskVersions.ID = entry.versionID AND field.key IN (SELECT value FROM json_each($fields)) LIMIT 1)`

/**
 * SQL subquery with the selected tree node of each entry, or its free text if there is no node. Selecting the root node
 * counts as no selection.
 */
const nodeOrTextSql = (node: string, words: string) => `(
  SELECT node, iif(node IS NULL, trim(${words}), '') AS words
  FROM (SELECT nullif(${node}, $root) AS node, versionID FROM ${createdSql} AS entry) AS entry)`

const queriesOf = (node: string, words: string) => ({
  /**
   * Number of entries for each node. Entries with free text count for the root node, and entries without node and text
   * have no ID.
   */
  nodes: `SELECT treeNodes.ID, name, count(*) AS count
    FROM ${nodeOrTextSql(node, words)} LEFT JOIN treeNodes ON treeNodes.ID = coalesce(node, iif(words != '', $root, NULL))
    GROUP BY treeNodes.ID ORDER BY count DESC, folded(name)`,
  words: `SELECT words AS name, count(*) AS count
    FROM ${nodeOrTextSql(node, words)} WHERE words != '' GROUP BY words ORDER BY count DESC, folded(name)`,
})
const queries = {
  location: queriesOf('locationID', versionColumnSql('locExtra')),
  category: queriesOf('categoryID', versionColumnSql('catExtra')),
  field: queriesOf(fieldValueSql('$[0].ID'), fieldValueSql('$[0].freetext')),
}

/** How entries are grouped: by location, by type, or by another tree. */
export interface Grouping {
  by: keyof typeof queries
  tree: TreeName | undefined
  /** The custom fields that contain nodes of this tree. */
  fields: string[]
}

export const byLocation: Grouping = { by: 'location', tree: 'locations', fields: [] }

/** Groups by type, or by another tree of a custom tool. */
export function byTree({ list }: Family, treeKey?: string | null): Grouping {
  const { tool, tree } = list
  if (!tool || !treeKey || treeKey === tool.categoryTreeKey) return { by: 'category', tree, fields: [] }
  const fields = (tool.additionalFields ?? []).filter(({ type, meta }) => type === 'tree' && meta?.key === treeKey)
  return { by: 'field', tree: `tmToolType_${treeKey}`, fields: fields.map(({ name }) => name) }
}

interface GroupCount {
  /** Null for free text, and for entries with neither a node nor a text. */
  ID?: number | null
  name: string | null
  count: number
}

/** Counts entries by node or by free text, the most frequent first. */
export function countGroups(
  db: Database,
  selection: EntrySelection,
  { by, tree, fields }: Grouping,
  what: 'nodes' | 'words',
) {
  const root = rootNodeID(db, tree, selection.quorlIDs[0]!)
  return queryEntries<GroupCount>(db, selection, queries[by][what], { root, fields: JSON.stringify(fields) })
}
