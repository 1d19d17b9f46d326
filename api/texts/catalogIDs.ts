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

const languageOf = (tag: string) => {
  const [language = ''] = tag.toLowerCase().split('-')
  return language === 'nb' || language === 'no' ? 'nn' : language
}

/** Whether the language is Traditional Chinese: by script or, without one, by region. */
const isTraditional = (tag: string) => /-hant\b/i.test(tag) || (/-(tw|hk|mo)\b/i.test(tag) && !/-hans\b/i.test(tag))

/** Returns the catalog for a device or browser. `wanted` contains its languages, the preferred one first. */
export function findCatalog(wanted: readonly string[], ids: readonly string[]): string | undefined {
  for (const tag of wanted) {
    const language = languageOf(tag)
    const start = language === 'zh' ? (isTraditional(tag) ? 'zh_TW' : 'zh_CN') : `${language}_`
    const found = ids.find(id => isStandardCatalog(id) && id.startsWith(start))
    if (found) return found
  }
  return undefined
}
