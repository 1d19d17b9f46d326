import type { TranslationCatalog } from '@api/texts/catalog.ts'
import { shallowRef } from 'vue'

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

/** The active catalog. Components that use it re-render when the language changes. */
export const liveCatalog = shallowRef<TranslationCatalog>({
  id: '',
  DATETIME_FORMATS: { ...english, SHORTMONTH: english.MONTH.map(short), SHORTDAY: english.DAY.map(short) },
  custom: {},
  sections: {},
  pluralCat: count => (count === 1 ? 0 : 1),
})
