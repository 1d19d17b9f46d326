import { shallowRef } from 'vue'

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

/**
 * Texts by source text, "-|-" and plural source text. A counted text is a list with one text for each plural form.
 */
export type Texts = Record<string, string | string[]>

/** One catalog as its file holds it. */
export interface CatalogFile {
  id: string
  DATETIME_FORMATS: { MONTH: string[]; SHORTMONTH: string[]; DAY: string[]; SHORTDAY: string[] }
  /** The texts that read the same in every section. */
  custom: Texts
  /** The texts that one section words in its own way. */
  sections: Partial<Record<Section, Texts>>
}

export interface TranslationCatalog extends CatalogFile {
  /** Count to the index of the plural form. */
  pluralCat(count: number): number
}

const english = {
  MONTH: [
    'January',
    'February',
    'March',
    'April',
    'May',
    'June',
    'July',
    'August',
    'September',
    'October',
    'November',
    'December',
  ],
  DAY: ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'],
}
const short = (name: string) => name.slice(0, 3)

/** The catalog in force. Whoever reads it while drawing is drawn again when another one takes its place. */
export const liveCatalog = shallowRef<TranslationCatalog>({
  id: '',
  DATETIME_FORMATS: { ...english, SHORTMONTH: english.MONTH.map(short), SHORTDAY: english.DAY.map(short) },
  custom: {},
  sections: {},
  pluralCat: count => (count === 1 ? 0 : 1),
})
