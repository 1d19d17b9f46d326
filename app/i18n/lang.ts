import { applyReplaces, lookUpIn } from '@api/catalog.ts'
import { liveCatalog } from './catalog.ts'

/** Every visible text: looked up by its English source text in the catalog in force. */
export const lang = {
  ...lookUpIn(() => liveCatalog.value),
  applyReplaces,
  /** A number with the decimal mark of the language. */
  number(value: number | string): string {
    const locale = liveCatalog.value.id.slice(0, 5).replace('_', '-')
    return String(value).replace('.', (0.5).toLocaleString(locale || 'en').charAt(1))
  },
  monthList: () => liveCatalog.value.DATETIME_FORMATS.MONTH,
  monthListShort: () => liveCatalog.value.DATETIME_FORMATS.SHORTMONTH,
  weekDayList: () => liveCatalog.value.DATETIME_FORMATS.DAY,
  weekDayListShort: () => liveCatalog.value.DATETIME_FORMATS.SHORTDAY,
  month: (index: number) => liveCatalog.value.DATETIME_FORMATS.MONTH[index],
  /** Sunday is 0. */
  day: (index: number) => liveCatalog.value.DATETIME_FORMATS.DAY[index],
  dayShort: (index: number) => liveCatalog.value.DATETIME_FORMATS.SHORTDAY[index],
}
