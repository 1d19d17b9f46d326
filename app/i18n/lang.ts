import { applyReplaces, lookUpIn } from '@api/catalog.ts'
import { liveCatalog } from './catalog.ts'

/** Every visible text: looked up by its English source text in the catalog in force. */
export const lang = {
  ...lookUpIn(() => liveCatalog.value),
  applyReplaces,
  monthList: () => liveCatalog.value.DATETIME_FORMATS.MONTH,
  monthListShort: () => liveCatalog.value.DATETIME_FORMATS.SHORTMONTH,
  weekDayList: () => liveCatalog.value.DATETIME_FORMATS.DAY,
  weekDayListShort: () => liveCatalog.value.DATETIME_FORMATS.SHORTDAY,
  month: (index: number) => liveCatalog.value.DATETIME_FORMATS.MONTH[index],
  /** Sunday is 0. */
  day: (index: number) => liveCatalog.value.DATETIME_FORMATS.DAY[index],
  dayShort: (index: number) => liveCatalog.value.DATETIME_FORMATS.SHORTDAY[index],
}
