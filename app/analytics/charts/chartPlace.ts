import { currentGlobals } from '@/core/house/quorlGlobals.ts'
import { quorls } from '@/core/house/quorls.ts'
import { hotelTimezone } from '@/core/timeZones/timeZones.ts'
import { today } from '@/core/timeZones/today.ts'
import type { Id } from '@api/common.ts'
import { readDay, type Day } from '@api/time/days.ts'
import { localTime } from '@api/time/localTime.ts'
import { stretchOf } from '@api/analytics/stretches.ts'
import type { ForeignTool } from '@api/analytics/statistics.ts'
import type { Period } from '@api/time/periods.ts'
import { askedDays } from '../askedDays.ts'
import { figures } from '../openFigures.ts'
import type { StatModuleAttributes } from './chartSettings.ts'
import { entryList } from './entryList.ts'

/** What a chart is about: its settings with all that follows from them. */
export interface ChartPlace extends StatModuleAttributes {
  quorlID: Id
  tool?: ForeignTool
  /** How the server names the kind of entries; nothing for all kinds. */
  entryType?: string
  /** The days shown, also where the settings leave an end open. */
  span: Period
  /** Unix seconds, where the settings name the days. */
  start?: number
  end?: number
  /** The last of these days ends. */
  upTo: number
  /**
   * The address of the entries that were counted, in all days or in these. Tasks have none, since their list goes by
   * deadlines; nor have hotels in which she doesn't work.
   */
  listOf(query?: Record<string, unknown>, days?: Period): string | undefined
}

function firstDayOf(quorlID: Id): Day {
  const { createTime } = quorls.get()?.[quorlID] ?? figures.hotel(quorlID) ?? {}
  return createTime ? localTime(createTime, hotelTimezone()).day : today()
}

/** Nothing when there are no such entries here. */
export function chartPlace(settings: StatModuleAttributes): ChartPlace | undefined {
  const { tmType = '', quorlId, startDate, endDate } = settings
  const quorlID = quorlId || currentGlobals.value?.ID
  const isOfHouse = !tmType || /^(repair|guest|tasks)$/i.test(tmType)
  const tool = isOfHouse ? undefined : figures.ownTool(tmType, quorlId)
  if (!quorlID || (!isOfHouse && !tool)) return undefined

  const hasList = tmType && !/^tasks$/i.test(tmType) && quorls.get()?.[quorlID]
  const days = askedDays(startDate || '', endDate || stretchOf('day', today()))
  const [first, last] = [readDay(startDate), readDay(endDate)]
  return {
    ...settings,
    quorlID,
    tool,
    entryType: tool ? tool.v2_tasks_type : tmType.toUpperCase() || undefined,
    span: { first: first ?? firstDayOf(quorlID), last: last ?? today() },
    start: startDate ? days.minDate : undefined,
    end: endDate ? days.maxDate : undefined,
    upTo: days.maxDate,
    listOf: (query, days) => (hasList ? entryList({ tmType, quorlID, first, last, ...days }, query) : undefined),
  }
}
