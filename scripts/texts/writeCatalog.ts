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
  function prepareTexts(texts: Texts): Texts {
    const sortedTexts = Object.entries(texts).sort(([a], [b]) => compareKeys(a, b))
    return Object.fromEntries(
      sortedTexts.map(([key, text]) => [key, Array.isArray(text) ? text.map(fixTypography) : fixTypography(text)]),
    )
  }
  const filledSections = Object.entries(catalog.sections).filter(([, texts]) => Object.keys(texts).length)
  const sections = filledSections.map(([name, texts]) => [name, prepareTexts(texts)])
  const content: CatalogFile = {
    ...catalog,
    unchanged: catalog.unchanged && [...new Set(catalog.unchanged)].sort(compareKeys),
    custom: prepareTexts(catalog.custom),
    sections: Object.fromEntries(sections),
  }
  writeFileSync(path, await format(JSON.stringify(content), { ...(await resolveConfig(path)), filepath: path }))
}
