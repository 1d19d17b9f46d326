import { writeFileSync } from 'node:fs'
import { format, resolveConfig } from 'prettier'
import type { CatalogFile, Texts } from '../../api/texts/catalog.ts'
import { catalogPath } from '../../app/i18n/catalogFiles.ts'

/** French has a space before some punctuation marks, where no line may break. */
const withNonBreakingSpaces = (text: string) => text.replace(/ (?=[:;?!»]|%(?!\w))|(?<=«) /g, '\u00a0')
const typographyOf = (id: string) => (id.startsWith('fr_') ? withNonBreakingSpaces : (text: string) => text)

const compareKeys = new Intl.Collator('en').compare

/** Writes one text per line in alphabetical order, so that changes by several people can be merged. */
export async function writeCatalog(catalog: CatalogFile) {
  const path = catalogPath(catalog.id)
  const fixTypography = typographyOf(catalog.id)
  const sorted = (texts: Texts): Texts =>
    Object.fromEntries(
      Object.entries(texts)
        .sort(([a], [b]) => compareKeys(a, b))
        .map(([key, text]) => [key, Array.isArray(text) ? text.map(fixTypography) : fixTypography(text)]),
    )
  const sections = Object.entries(catalog.sections).map(([name, texts]) => [name, sorted(texts)] as const)
  const written: CatalogFile = {
    ...catalog,
    ...(catalog.unchanged && { unchanged: [...new Set(catalog.unchanged)].sort(compareKeys) }),
    custom: sorted(catalog.custom),
    sections: Object.fromEntries(sections.filter(([, texts]) => Object.keys(texts).length)),
  }
  writeFileSync(path, await format(JSON.stringify(written), { ...(await resolveConfig(path)), filepath: path }))
}
