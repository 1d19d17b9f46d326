/** Sections of a translation catalog. */
export type Section =
  | 'home'
  | 'news'
  | 'rights'
  | 'search'
  | 'feedback'
  | 'calendar'
  | 'tasks'
  | 'ideas'
  | 'user'
  | 'handbook'
  | 'handover'
  | 'admin'
  | 'pdf'
  | 'header'
  | 'poll'
  | 'mobileApp'
  | 'comments'
  | 'repairs'
  | 'editor'
  | 'activity'
  | 'mobileTags'
  | 'notifications'
  | 'reminder'
  | 'members'
  | 'checklist'
  | 'guest requests'
  | 'attachments'
  | 'guestRequests'
  | 'meta'
  | 'templates'
  | 'welcomeMessage'
  | 'statistic'
  | 'dashboard'
  | 'api'
  | 'integrations'
  | 'questRequests'
  | 'idea'
  | 'complaints'
  | 'tmTool'
  | 'complaint'
  | 'qvConfig'
  | 'housekeeping'
  | 'minibar'
  | 'chat'
  | 'asset'
  | 'errorHandler'
  | 'assets'
  | 'statistics'
  | 'customField'
  | 'report'
  | 'article'
  | 'moments'
  | 'reactions'
  | 'linkedText'
  | 'analytics'
  | 'lists'

/**
 * Texts by key. The key is the English text, followed by "-|-" and its plural, if any. Texts with a count are arrays
 * with one entry per plural form.
 */
export type Texts = Record<string, string | string[]>

/** Names of months and days of the week, beginning with January and Sunday. */
export type CalendarNames = Record<'MONTH' | 'SHORTMONTH' | 'DAY' | 'SHORTDAY', string[]>

/** Texts for a duration (long and short), for "… ago" and for "in …". */
export type TimeSpanNames = Record<
  'day' | 'hour' | 'minute' | 'second',
  Record<'long' | 'narrow' | 'ago' | 'ahead', string>
>

/** A catalog as stored in its file. */
export interface CatalogFile {
  id: string
  /** ID of the catalog that this one is based on. This one then only contains the differences. */
  base?: string
  DATETIME_FORMATS?: CalendarNames
  /**
   * Texts for time spans, such as "5 minutes ago". Only for languages that browsers don't support: all others get them
   * from `Intl`.
   */
  TIME_SPANS?: TimeSpanNames
  /** Keys of texts that intentionally equal the English text, or that of the base catalog. */
  unchanged?: string[]
  /** Texts that are the same in all sections. */
  custom: Texts
  /** Texts whose translation differs in one section. */
  sections: Partial<Record<Section, Texts>>
}

export interface TranslationCatalog extends Omit<CatalogFile, 'base' | 'unchanged'> {
  DATETIME_FORMATS: CalendarNames
  NUMBER_FORMATS?: object
  /** Returns the index of the plural form for a count. */
  pluralCat(count: number): number
}

/** Values by placeholder, or a single value for "@{}@". */
export type Replacements = Record<string, string | number> | string | number

export function applyReplaces(text: string, replacements?: Replacements): string {
  if (replacements === undefined || replacements === null) return text
  const values = typeof replacements === 'object' ? replacements : { '@{}@': replacements }
  // Replace the longest names first, so that "%count" doesn't match the beginning of "%counted". Do it in one pass,
  // since a value may contain a placeholder.
  const names = Object.keys(values).sort((a, b) => b.length - a.length)
  if (!names.length) return text
  const pattern = new RegExp(names.map(name => name.replace(/[^\w\s%]/g, '\\$&')).join('|'), 'g')
  return text.replace(pattern, name => String(values[name]))
}

/** Looks up translations by their English text. */
export interface LookUp {
  t(key: string, section: Section, replacements?: Replacements): string
  /** Returns the text for a count. `key` is the English text for 1, `pluralKey` for all other numbers. */
  tn(key: string, pluralKey: string, count: number | null, section: Section, replacements?: Replacements): string
  /**
   * Returns "Label: value" with the language's own colon, or "Question? value". If one of them is empty, returns the
   * other.
   */
  labelled(label: string, value: string | number): string
}

/** Returns the translation functions for the catalog that `current()` returns. */
export function lookUpIn(current: () => Pick<TranslationCatalog, 'custom' | 'sections' | 'pluralCat'>): LookUp {
  const tn: LookUp['tn'] = (key, pluralKey, count, section, replacements) => {
    const { sections, custom, pluralCat } = current()
    const entryKey = `${key}-|-${pluralKey}`
    const translation = sections[section]?.[entryKey] ?? custom[entryKey]
    if (count === null) {
      const text = typeof translation === 'string' ? translation : key
      return applyReplaces(text, replacements)
    }
    // English texts need the English plural rule: in Russian, 21 has the same form as 1.
    const englishText = count === 1 ? key : pluralKey
    const text = Array.isArray(translation) ? translation[pluralCat(count)] : undefined
    return applyReplaces(text ?? englishText, replacements)
  }
  const t: LookUp['t'] = (key, section, replacements) => tn(key, '', null, section, replacements)
  function labelled(label: string, value: string | number) {
    const isQuestion = (text: string) => /[?？]$/.test(text)
    if (value === '') return isQuestion(label) ? label.trim() : label
    // Some labels already end with a colon, so remove it.
    const labelWithoutColon = label.replace(/\s*[:：]\s*$/, '')
    if (isQuestion(labelWithoutColon)) return `${labelWithoutColon} ${value}`.trim()
    if (!labelWithoutColon) return String(value)
    return t('%label: %value', 'mobileApp', { '%label': labelWithoutColon, '%value': value })
  }
  return { t, tn, labelled }
}
