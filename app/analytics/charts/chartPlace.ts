import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls, type TmTool } from '@/core/house/quorls.ts'
import { hotelTimezone } from '@/core/time/timeZones.ts'
import { today } from '@/core/time/today.ts'
import type { Id } from '@api/common.ts'
import { dayOf, readDay, type Day } from '@api/days.ts'
import { localTime, momentOf } from '@api/localTime.ts'
import type { Period } from '@api/periods.ts'
import type { StatModuleAttributes } from './chartSettings.ts'
import { entryList } from './entryList.ts'

/** What a chart is about: its settings with all that follows from them. */
export interface ChartPlace extends StatModuleAttributes {
  quorlID: Id
  tool?: TmTool
  /** How the server names the kind of entries; nothing for all kinds. */
  entryType?: string
  /** The days shown, also where the settings leave an end open. */
  span: Period
  /** Unix seconds, where the settings name the days. */
  start?: number
  end?: number
  /** The address of the entries that were counted, in all days or in these. */
  listOf(query?: Record<string, unknown>, days?: Period): string | undefined
}

export const endOf = (day: Day) => momentOf({ day, seconds: 86_399 }, hotelTimezone())

/** Nothing when there are no such entries here. */
export function chartPlace(settings: StatModuleAttributes): ChartPlace | undefined {
  const { tmType = '', quorlId, startDate, endDate } = settings
  const quorlID = quorlId || currentGlobals.value?.ID
  const isOfHouse = !tmType || /^(repair|guest)$/i.test(tmType)
  const tool = isOfHouse ? undefined : quorls.getTmToolByKey(tmType, quorlId) || undefined
  if (!quorlID || (!isOfHouse && !tool)) return undefined

  const timezone = hotelTimezone()
  const { createTime } = quorls.get()?.[quorlID] ?? {}
  const [first, last] = [readDay(startDate), readDay(endDate)]
  const begin = createTime ? localTime(createTime, timezone).day : dayOf({ year: 2020, month: 1, dayOfMonth: 1 })
  return {
    ...settings,
    quorlID,
    tool,
    entryType: tool ? tool.v2_tasks_type : tmType.toUpperCase() || undefined,
    span: { first: first ?? begin, last: last ?? today() },
    start: first && momentOf({ day: first, seconds: 0 }, timezone),
    end: last && endOf(last),
    listOf: (query, days) => (tmType ? entryList({ tmType, quorlID, first, last, ...days }, query) : undefined),
  }
}
