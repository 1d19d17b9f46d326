/** The sections into which the texts of a catalog are grouped. */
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
 * Texts by source text, "-|-" and plural source text. A counted text is a list with one text for each plural form.
 */
export type Texts = Record<string, string | string[]>

/** January and Sunday come first. */
export type CalendarNames = Record<'MONTH' | 'SHORTMONTH' | 'DAY' | 'SHORTDAY', string[]>

/** How long something lasts (and the same in short), how long ago it was, and in how long it comes. */
export type TimeSpanNames = Record<
  'day' | 'hour' | 'minute' | 'second',
  Record<'long' | 'narrow' | 'ago' | 'ahead', string>
>

/** One catalog as its file holds it. */
export interface CatalogFile {
  id: string
  /** The id of another catalog: this one holds only what it says in its own way. */
  base?: string
  DATETIME_FORMATS?: CalendarNames
  /** For a language that browsers lack: those of the others they know by themselves. */
  TIME_SPANS?: TimeSpanNames
  /** What reads the same as in English, or as in the base, and was left so on purpose. */
  unchanged?: string[]
  /** The texts that read the same in every section. */
  custom: Texts
  /** The texts that one section words in its own way. */
  sections: Partial<Record<Section, Texts>>
}

export interface TranslationCatalog extends Omit<CatalogFile, 'base' | 'unchanged'> {
  DATETIME_FORMATS: CalendarNames
  NUMBER_FORMATS?: object
  /** Count to the index of the plural form. */
  pluralCat(count: number): number
}

/** Values by the placeholder that they replace, or the one value for "@{}@". */
export type Replacements = Record<string, string | number> | string | number

export function applyReplaces(text: string, replacements?: Replacements): string {
  if (replacements === undefined || replacements === null) return text
  const values = typeof replacements === 'object' ? replacements : { '@{}@': replacements }
  // Longest first, so that "%count" doesn't eat the beginning of "%counted"; in one pass, since a value may look like a placeholder.
  const names = Object.keys(values).sort((a, b) => b.length - a.length)
  if (!names.length) return text
  const pattern = new RegExp(names.map(name => name.replace(/[^\w\s%]/g, '\\$&')).join('|'), 'g')
  return text.replace(pattern, name => String(values[name]))
}

/** Looks texts up by their English wording. */
export interface LookUp {
  t(key: string, section: Section, replacements?: Replacements): string
  /** The text for a count: `key` is the English text for one, `pluralKey` for any other number. */
  tn(key: string, pluralKey: string, count: number | null, section: Section, replacements?: Replacements): string
  /** "Label: value", with the colon of the language, or "Question? value"; one of them alone where the other is empty. */
  labelled(label: string, value: string | number): string
}

/** The look-up in whichever catalog is in force. */
export function lookUpIn(current: () => Pick<TranslationCatalog, 'custom' | 'sections' | 'pluralCat'>): LookUp {
  const tn: LookUp['tn'] = (key, pluralKey, count, section, replacements) => {
    const { sections, custom, pluralCat } = current()
    const entryKey = `${key}-|-${pluralKey}`
    const entry = sections[section]?.[entryKey] ?? custom[entryKey]
    if (count === null) return applyReplaces(typeof entry === 'string' ? entry : key, replacements)
    const text = Array.isArray(entry) ? entry[pluralCat(count)] : undefined
    // English counts in its own way: in Russian, 21 takes the form of 1.
    return applyReplaces(text ?? (count === 1 ? key : pluralKey), replacements)
  }
  const t: LookUp['t'] = (key, section, replacements) => tn(key, '', null, section, replacements)
  function labelled(written: string, value: string | number) {
    // Some labels bring their colon.
    const label = value === '' ? written : written.replace(/\s*[:：]\s*$/, '')
    if (/[?？]$/.test(label)) return `${label} ${value}`.trim()
    return label && value !== ''
      ? t('%label: %value', 'mobileApp', { '%label': label, '%value': value })
      : `${label}${value}`
  }
  return { t, tn, labelled }
}
