import { writeFileSync } from 'node:fs'
import { format, resolveConfig } from 'prettier'
import type { CatalogFile, Texts } from '../../api/catalog.ts'
import { pathOf } from '../../app/i18n/catalogFiles.ts'

const order = new Intl.Collator('en').compare
const sorted = (texts: Texts): Texts => Object.fromEntries(Object.entries(texts).sort(([a], [b]) => order(a, b)))

/** One text in each line, by the alphabet: so the work of several people goes together. */
export async function writeCatalog(catalog: CatalogFile) {
  const path = pathOf(catalog.id)
  const sections = Object.entries(catalog.sections).map(([name, texts]) => [name, sorted(texts)] as const)
  const written: CatalogFile = {
    ...catalog,
    ...(catalog.unchanged && { unchanged: [...new Set(catalog.unchanged)].sort(order) }),
    custom: sorted(catalog.custom),
    sections: Object.fromEntries(sections.filter(([, texts]) => Object.keys(texts).length)),
  }
  writeFileSync(path, await format(JSON.stringify(written), { ...(await resolveConfig(path)), filepath: path }))
}
