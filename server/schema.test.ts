import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { openDatabase } from './core/data/database.ts'
import { steps } from './schema.ts'

const shown = '../docs/schema.sql'
const taken = './schemaSteps.json'

test('docs/schema.sql shows the newest form of the database', async () => {
  const db = openDatabase(':memory:', steps)
  // The search keeps a dozen tables of its own in each of its tables.
  const made = db.all<{ sql: string }>(
    `SELECT sql FROM sqlite_schema WHERE sql IS NOT NULL AND tbl_name NOT IN (
       SELECT shadow.name FROM sqlite_schema AS search JOIN sqlite_schema AS shadow ON shadow.name LIKE search.name || '\\_%' ESCAPE '\\'
       WHERE search.sql LIKE 'CREATE VIRTUAL%')
     ORDER BY tbl_name, type != 'table', name`,
  )
  // SQLite writes columns that came later behind the others.
  const tidy = (sql: string) => sql.replace(/^ {2}/gm, '').replace(/\n, (.+)\) STRICT/, '\n  , $1\n) STRICT')
  const text = made.map(({ sql }) => `${tidy(sql)};\n`).join('\n')
  await expect(text).toMatchFileSnapshot(shown)
})

test('steps that hotels have taken stay as they are', async () => {
  const prints = steps.map(step => createHash('sha256').update(step).digest('hex').slice(0, 12))
  const known = JSON.parse(readFileSync(new URL(taken, import.meta.url), 'utf8')) as string[]
  // Otherwise new hotels would get a column that all others lack.
  expect(prints.slice(0, known.length), 'Leave this step as it was, and add a new one.').toEqual(known)
  await expect(`${JSON.stringify(prints, null, 2)}\n`).toMatchFileSnapshot(taken)
})
