import { currentGlobals } from '@/core/org/quorlGlobals.ts'
import { quorls } from '@/core/org/quorls.ts'
import { hotelTimezone } from '@/core/timeZones/timeZones.ts'
import { today } from '@/core/timeZones/today.ts'
import type { Id } from '@api/common.ts'
import { parseDay, type Day } from '@api/time/days.ts'
import { localTime } from '@api/time/localTime.ts'
import { timeBucketOf } from '@api/analytics/timeBuckets.ts'
import type { ForeignTool } from '@api/analytics/statistics.ts'
import type { Period } from '@api/time/periods.ts'
import { toTimeRange } from '../toTimeRange.ts'
import { analyticsAccess } from '../analyticsAccess.ts'
import type { StatModuleAttributes } from './chartSettings.ts'
import { entryListUrl } from './entryList.ts'

/** The settings of a chart, with everything derived from them. */
export interface ChartContext extends StatModuleAttributes {
  quorlID: Id
  tool?: ForeignTool
  /** The type of entries in requests; undefined for all types. */
  entryType?: string
  /** The days shown, even if the settings leave an end open. */
  span: Period
  /** Unix seconds. Undefined if the settings leave that end open. */
  start?: number
  end?: number
  /** End of the last day, in Unix seconds. */
  endTime: number
  /**
   * Returns the URL of the list of counted entries, in the whole period or on some of its days. Undefined for tasks,
   * whose list filters by deadline, and for hotels of which the user isn't a member.
   */
  listUrl(query?: Record<string, unknown>, days?: Period): string | undefined
}

/** Returns the day on which the hotel was created: there is no data from before. */
function firstDayOf(quorlID: Id): Day {
  const { createTime } = quorls.get()?.[quorlID] ?? analyticsAccess.hotel(quorlID) ?? {}
  return createTime ? localTime(createTime, hotelTimezone()).day : today()
}

/**
 * Returns the hotel, tool and period of a chart, with functions that depend on them. Undefined if the hotel doesn't
 * have this tool.
 */
export function chartContext(settings: StatModuleAttributes): ChartContext | undefined {
  const { tmType = '', quorlId, startDate, endDate } = settings
  const quorlID = quorlId || currentGlobals.value?.ID
  const isBuiltIn = !tmType || /^(repair|guest|tasks)$/i.test(tmType)
  const tool = isBuiltIn ? undefined : analyticsAccess.ownTool(tmType, quorlId)
  const isToolMissing = !isBuiltIn && !tool
  if (!quorlID || isToolMissing) return undefined

  const isAboutTasks = /^tasks$/i.test(tmType)
  const hasList = tmType && !isAboutTasks && quorls.get()?.[quorlID]
  const range = toTimeRange(startDate || '', endDate || timeBucketOf('day', today()))
  const first = parseDay(startDate)
  const last = parseDay(endDate)
  return {
    ...settings,
    quorlID,
    tool,
    entryType: tool ? tool.v2_tasks_type : tmType.toUpperCase() || undefined,
    span: { first: first ?? firstDayOf(quorlID), last: last ?? today() },
    start: startDate ? range.minDate : undefined,
    end: endDate ? range.maxDate : undefined,
    endTime: range.maxDate,
    listUrl(query, days) {
      if (!hasList) return undefined
      return entryListUrl({ tmType, quorlID, first, last, ...days }, query)
    },
  }
}
