/**
 * Catalog IDs consist of language, country and edition, such as "de_DE.utf8.stavora_du". "_du" marks informal texts.
 */

export const defaultLanguage = 'en_US.utf8.stavora'

/** Whether this is the standard catalog of its language: neither medical nor informal. */
export const isStandardCatalog = (id: string) => id.endsWith('.utf8.stavora')

/** Tags that can't be derived from the ID: Norwegian is Bokmål, and Serbian is in Latin script. */
const specialTags: Record<string, string> = {
  nn_NO: 'nb-NO',
  sr_RS: 'sr-Latn-RS',
  zh_CN: 'zh-Hans-CN',
  zh_TW: 'zh-Hant-TW',
}

/** Returns the language tag of a catalog, such as "de-DE". */
export const languageTag = (id: string) => specialTags[id.slice(0, 5)] ?? id.slice(0, 5).replace('_', '-')

/** Returns the language of a tag as the IDs of catalogs have it. */
const languageOf = (tag: string) => {
  const [language = ''] = tag.toLowerCase().split('-')
  const isNorwegian = language === 'nb' || language === 'no'
  return isNorwegian ? 'nn' : language
}

/** Whether the language is Traditional Chinese: by script or, without one, by region. */
const isTraditional = (tag: string) => /-hant\b/i.test(tag) || (/-(tw|hk|mo)\b/i.test(tag) && !/-hans\b/i.test(tag))

/** Returns how the ID of the catalog for a language begins, such as "de_". Chinese has one for each script. */
function idPrefixFor(tag: string): string {
  const language = languageOf(tag)
  if (language !== 'zh') return `${language}_`
  return isTraditional(tag) ? 'zh_TW' : 'zh_CN'
}

/** Returns the catalog for a device or browser. `languageTags` contains its languages, the preferred one first. */
export function findCatalog(languageTags: readonly string[], catalogIDs: readonly string[]): string | undefined {
  for (const tag of languageTags) {
    const prefix = idPrefixFor(tag)
    const catalogID = catalogIDs.find(id => isStandardCatalog(id) && id.startsWith(prefix))
    if (catalogID) return catalogID
  }
  return undefined
}
