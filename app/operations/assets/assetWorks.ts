import { ajax } from '@/core/requests/ajax.ts'
import { useReading } from '@/core/requests/useReading.ts'
import { getDateText } from '@/core/time/dateTexts.ts'
import { onDay } from '@/core/time/dates.ts'
import { today } from '@/core/timeZones/today.ts'
import { keepAhead } from '@/entries/readAhead.ts'
import type { AssetWorkAnswer } from '@api/operations/assets.ts'
import type { Id } from '@api/common.ts'

export interface Days {
  from?: Date | null
  to?: Date | null
}

const written = (day?: Date | null) => (day ? getDateText(day, '', true) : null)

const path = 'assetManagement/workPerWorkUnit'
const bodyOf = (objID: Id, { from, to }: Days) => ({
  objID,
  type: 'asset',
  basicSettingsType: 'ppm',
  minDate: written(from),
  maxDate: written(to),
})

/** The maintenance of an asset within some days, the earliest first. */
export const useAssetWorks = (objID: Id, days: () => Days) =>
  useReading(
    () => ajax(path).postc<AssetWorkAnswer>(bodyOf(objID, days())),
    () => JSON.stringify([written(days().from), written(days().to)]),
  )

/** That of a year, and what comes next. Without network, tomorrow finds what was read today. */
const latest = (objID: Id) => [bodyOf(objID, { from: onDay(today() - 365) }), { objID }] as const
export const latestWorks = (objID: Id) => ajax(path).postc<AssetWorkAnswer>(...latest(objID))

/** Of machines that somebody looks after each day, a year's would fill the phone. */
export const mostKept = 50

export async function keepLatestWorks(objID: Id) {
  const kept = await keepAhead<AssetWorkAnswer>(path, ...latest(objID))
  if (kept && kept.work.length > mostKept) {
    ajax(path).setStored({ objID }, { ...kept, work: kept.work.slice(-mostKept) })
  }
}
