import { writeFileSync } from 'node:fs'
import { format, resolveConfig } from 'prettier'
import type { Texts } from '../api/catalog.ts'
import { formCount } from '../api/plural.ts'
import { keyOf, lookedUp, missingIn, readCatalogs } from '../app/i18n/lookedUp.ts'

// Writes every text that is looked up and missing into all catalogs: empty, for somebody to fill in.

const order = new Intl.Collator('en').compare
const sorted = (texts: Texts): Texts => Object.fromEntries(Object.entries(texts).sort(([a], [b]) => order(a, b)))

const lookups = lookedUp()
for (const { path, catalog } of readCatalogs()) {
  const missing = missingIn(catalog, lookups).map((one): [string, string | string[]] => [
    keyOf(one),
    one.plural ? Array<string>(formCount(catalog.id)).fill('') : '',
  ])
  const custom = sorted({ ...catalog.custom, ...Object.fromEntries(missing) })
  const sections = Object.fromEntries(Object.entries(catalog.sections).map(([name, texts]) => [name, sorted(texts)]))
  const config = await resolveConfig(path)
  writeFileSync(path, await format(JSON.stringify({ ...catalog, custom, sections }), { ...config, filepath: path }))
  console.log(`${catalog.id}: ${new Set(missing.map(([key]) => key)).size} new`)
}
