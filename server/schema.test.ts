import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { openDatabase } from './core/data/database.ts'
import { migrations } from './schema.ts'

const schemaFile = '../docs/schema.sql'
const fingerprintsFile = './schemaSteps.json'

test('docs/schema.sql shows the current database schema', async () => {
  const db = openDatabase(':memory:', migrations)
  // Leave out the internal tables that SQLite creates for each full-text index.
  const definitions = db.all<{ sql: string }>(
    `SELECT sql FROM sqlite_schema WHERE sql IS NOT NULL AND tbl_name NOT IN (
       SELECT shadow.name FROM sqlite_schema AS search JOIN sqlite_schema AS shadow ON shadow.name LIKE search.name || '\\_%' ESCAPE '\\'
       WHERE search.sql LIKE 'CREATE VIRTUAL%')
     ORDER BY tbl_name, type != 'table', name`,
  )
  // Put columns that were added later on lines of their own. SQLite writes them behind the others, on the same line.
  const formatSql = (sql: string) => sql.replace(/^ {2}/gm, '').replace(/\n, (.+)\) STRICT/, '\n  , $1\n) STRICT')
  const text = definitions.map(({ sql }) => `${formatSql(sql)};\n`).join('\n')
  await expect(text).toMatchFileSnapshot(schemaFile)
})

/** Removes comments and, outside of string literals, white space: both may change in released migrations. */
const withoutComments = (sql: string) => sql.replace(/('[^']*')|--.*|\s+/g, '$1')

test('released migrations do not change', async () => {
  const fingerprints = migrations.map(step =>
    createHash('sha256').update(withoutComments(step)).digest('hex').slice(0, 12),
  )
  const released = JSON.parse(readFileSync(new URL(fingerprintsFile, import.meta.url), 'utf8')) as string[]
  // If a released migration changed, new databases would differ from existing ones.
  expect(fingerprints.slice(0, released.length), 'Restore this migration, and add a new one.').toEqual(released)
  await expect(`${JSON.stringify(fingerprints, null, 2)}\n`).toMatchFileSnapshot(fingerprintsFile)
})
