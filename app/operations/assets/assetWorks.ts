import { ajax } from '@/core/requests/ajax.ts'
import { useReading } from '@/core/requests/useReading.ts'
import { getDateText } from '@/core/time/dateTexts.ts'
import type { AssetWorkAnswer } from '@api/operations/assets.ts'
import type { Id } from '@api/common.ts'

export interface Days {
  from?: Date | null
  to?: Date | null
}

const written = (day?: Date | null) => (day ? getDateText(day, '', true) : null)

/** The maintenance of an asset within some days, the earliest first. */
export const useAssetWorks = (objID: Id, days: () => Days) =>
  useReading(
    () =>
      ajax('assetManagement/workPerWorkUnit').postc<AssetWorkAnswer>({
        objID,
        type: 'asset',
        basicSettingsType: 'ppm',
        minDate: written(days().from),
        maxDate: written(days().to),
      }),
    () => JSON.stringify([written(days().from), written(days().to)]),
  )
