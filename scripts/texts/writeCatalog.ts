import { writeFileSync } from 'node:fs'
import { format, resolveConfig } from 'prettier'
import type { CatalogFile, Texts } from '../../api/texts/catalog.ts'
import { pathOf } from '../../app/i18n/catalogFiles.ts'

/** French sets some signs apart, and no line may end there. */
const unbroken = (text: string) => text.replace(/ (?=[:;?!»]|%(?!\w))|(?<=«) /g, '\u00a0')
const signsOf = (id: string) => (id.startsWith('fr_') ? unbroken : (text: string) => text)

const order = new Intl.Collator('en').compare

/** One text in each line, by the alphabet: so the work of several people goes together. */
export async function writeCatalog(catalog: CatalogFile) {
  const path = pathOf(catalog.id)
  const signs = signsOf(catalog.id)
  const sorted = (texts: Texts): Texts =>
    Object.fromEntries(
      Object.entries(texts)
        .sort(([a], [b]) => order(a, b))
        .map(([key, text]) => [key, Array.isArray(text) ? text.map(signs) : signs(text)]),
    )
  const sections = Object.entries(catalog.sections).map(([name, texts]) => [name, sorted(texts)] as const)
  const written: CatalogFile = {
    ...catalog,
    ...(catalog.unchanged && { unchanged: [...new Set(catalog.unchanged)].sort(order) }),
    custom: sorted(catalog.custom),
    sections: Object.fromEntries(sections.filter(([, texts]) => Object.keys(texts).length)),
  }
  writeFileSync(path, await format(JSON.stringify(written), { ...(await resolveConfig(path)), filepath: path }))
}
