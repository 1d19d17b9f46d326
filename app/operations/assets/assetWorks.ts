import { ajax } from '@/core/requests/ajax.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { fixedDateText } from '@/core/time/dateTexts.ts'
import { dayToDate } from '@/core/time/dates.ts'
import { today } from '@/core/timeZones/today.ts'
import { prefetchIfStale } from '@/entries/prefetch.ts'
import type { AssetWorkAnswer } from '@api/operations/assets.ts'
import type { Id } from '@api/common.ts'

export interface DateRange {
  from?: Date | null
  to?: Date | null
}

const dateParam = (day?: Date | null) => (day ? fixedDateText(day) : null)

const path = 'assetManagement/workPerWorkUnit'
const bodyOf = (objID: Id, { from, to }: DateRange) => ({
  objID,
  type: 'asset',
  basicSettingsType: 'ppm',
  minDate: dateParam(from),
  maxDate: dateParam(to),
})

/** Loads an asset's maintenance within a period, the earliest first. */
export const useAssetWorks = (objID: Id, days: () => DateRange) =>
  useAsyncData(
    () => ajax(path).postc<AssetWorkAnswer>(bodyOf(objID, days())),
    () => JSON.stringify([dateParam(days().from), dateParam(days().to)]),
  )

/**
 * Requests the last year and all future maintenance. The cache key has no date, so that the app still finds it offline
 * tomorrow.
 */
const latestParams = (objID: Id) => [bodyOf(objID, { from: dayToDate(today() - 365) }), { objID }] as const
export const loadLatestWorks = (objID: Id) => ajax(path).postc<AssetWorkAnswer>(...latestParams(objID))

/** Limits what is cached on the device, since some assets have maintenance every day. */
export const maxCachedWorks = 50

export async function prefetchLatestWorks(objID: Id) {
  const cached = await prefetchIfStale<AssetWorkAnswer>(path, ...latestParams(objID))
  if (cached && cached.work.length > maxCachedWorks) {
    ajax(path).setStored({ objID }, { ...cached, work: cached.work.slice(-maxCachedWorks) })
  }
}
