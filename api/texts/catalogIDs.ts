/** Catalog ids are made of language, country and edition, with "_du" where the texts speak to friends: "de_DE.utf8.stavora_du". */

export const defaultLanguage = 'en_US.utf8.stavora'

/** The one of each language for everybody: not of the medical edition, and polite. */
export const isMain = (id: string) => id.endsWith('.utf8.stavora')

/** Norwegian is Bokmål, whatever its id says, and Serbian could be written in Cyrillic, too. */
const ownTags: Record<string, string> = {
  nn_NO: 'nb-NO',
  sr_RS: 'sr-Latn-RS',
  zh_CN: 'zh-Hans-CN',
  zh_TW: 'zh-Hant-TW',
}

/** The language of a catalog as browsers name it: "de-DE". */
export const tagOf = (id: string) => ownTags[id.slice(0, 5)] ?? id.slice(0, 5).replace('_', '-')

const languageOf = (tag: string) => {
  const [language = ''] = tag.toLowerCase().split('-')
  return language === 'nb' || language === 'no' ? 'nn' : language
}

/** Traditional Chinese is written in these places, unless the device says otherwise. */
const isTraditional = (tag: string) => /-hant\b/i.test(tag) || (/-(tw|hk|mo)\b/i.test(tag) && !/-hans\b/i.test(tag))

/** The catalog for somebody whose device or browser wants these languages, the dearest first. */
export function catalogFor(wanted: readonly string[], ids: readonly string[]): string | undefined {
  for (const tag of wanted) {
    const language = languageOf(tag)
    const start = language === 'zh' ? (isTraditional(tag) ? 'zh_TW' : 'zh_CN') : `${language}_`
    const found = ids.find(id => isMain(id) && id.startsWith(start))
    if (found) return found
  }
  return undefined
}
