import { rights } from '@/core/org/rights.ts'
import { assetTypes, roomLocations } from '@/core/org/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { cachedResource } from '@/core/requests/cachedResource.ts'
import { membership } from '@/core/people/membership.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { prefetchIfStale, createPrefetcher, prefetch } from '@/entries/prefetch.ts'
import { lang } from '@/i18n/lang.ts'
import type { Badge, Tone } from '@/ui/badges.ts'
import {
  plausibilityWarning,
  type Asset,
  type AssetConfigurationAnswer,
  type AssetMeasurement,
  type MeasurementsAnswer,
} from '@api/operations/assets.ts'
import type { QuestAsset } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'

/** Options for the list and form of assets. */
export const assetConfiguration = cachedResource(
  'assetManagement/listConfiguration',
  'assetConfiguration',
  ({ assetConfiguration }: AssetConfigurationAnswer) => assetConfiguration,
)

/** Returns the user's hotels that manage assets. With `action`, only those where the user may perform it. */
export const assetQuorls = (action?: 'write' | 'administrate') =>
  membership
    .getSortedQuorls()
    .filter(({ ID }) => membership.hasProduct('assets', ID) && (!action || rights.hasAccess(ID, 'asset', action)))

const tones: Record<string, Tone> = { inUse: 'done', outOfOrder: 'late' }

/** Returns a badge for each status of an asset. Empty until the names of the statuses are loaded. */
export function assetBadges({ status: statusKeys }: Pick<Asset, 'status'>): Badge[] {
  const statuses = assetConfiguration.value?.statuses
  if (!statuses) return []
  return statusKeys.map(key => ({
    text: statuses.find(status => status.key === key)?.label ?? key,
    tone: tones[key] ?? 'open',
  }))
}

/** Returns the location of an asset, such as "Cellar > Boiler room, behind the door". */
export const assetLocation = ({ locationID, meta }: Pick<Asset, 'locationID' | 'meta'>) =>
  lang.list([roomLocations.getPathText(locationID), meta.locExtra])

export const assetTypePath = ({ assetTypeID }: Pick<Asset, 'assetTypeID'>) => assetTypes.getPathText(assetTypeID)

/** Number of readings in the chart of the asset page. */
const recentCount = 12

const measurements = 'assetManagement/measurements.json'
const readingsRequest = () => ajax(measurements)

/** Loads the latest readings of an asset. With `periodEnd` (Unix seconds), the latest ones until that time. */
export const loadReadings = (assetID: Id, periodEnd?: number) =>
  readingsRequest().postc<MeasurementsAnswer>({ assetID, count: recentCount, ...(periodEnd && { periodEnd }) })

/** Parameters of the request for the latest readings. The asset page sends the same, so that both share the cache. */
const latestParams = (assetID: Id) => ({ assetID: String(assetID), count: recentCount })
export const prefetchReadings = (assetID: Id) => prefetchIfStale(measurements, latestParams(assetID))
/**
 * Prefetches the readings for all meters of a checklist, one after the other. Each checklist has its own queue, since a
 * page may have several.
 */
export const prefetchMeterReadings = (assets: QuestAsset[]) =>
  createPrefetcher<QuestAsset>(({ ID }) => prefetch(measurements, latestParams(ID)))(assets)

/**
 * Loads the latest readings of an asset. The cache is only used if the server doesn't respond soon, since somebody else
 * may just have entered a reading.
 */
export async function loadLatestReadings(assetID: Id) {
  const body = latestParams(assetID)
  const response = ajax(measurements, { quiet: true, timeoutMs: 5_000 }).post<MeasurementsAnswer>(body)
  return response.catch(() => readingsRequest().getStored<MeasurementsAnswer>(body))
}

/** Formats a reading with the number of decimals that this meter has. */
export const formatReading = (value: number | string, { decimalCount }: Partial<Pick<Asset, 'decimalCount'>>) =>
  lang.amount(Number(value), decimalCount)

type Meter = Pick<Asset, 'measurementType' | 'counterValue'> & Partial<Pick<Asset, 'decimalCount'>>
type Reading = Pick<AssetMeasurement, 'value' | 'measurementTime'>

/** Returns a warning if a reading is implausible, so that typos are corrected before they are saved. */
export const readingWarning = (meter: Meter, reading: Reading, earlier: Reading[]) =>
  plausibilityWarning(meter, reading, earlier, lang, value => formatReading(value, meter))

/**
 * Like `readingWarning()`, for an answer in a checklist. Compares it with the cached readings, except the reading that
 * it replaces.
 */
export function checklistReadingWarning(
  { ID, measurementType = 'consumption' }: QuestAsset,
  value: number,
  previousAnswer?: number,
) {
  const cachedReadings = readingsRequest().getStored<MeasurementsAnswer>(latestParams(ID))?.measurements ?? []
  const replacedReading = cachedReadings.findLast(cached => Number(cached.value) === previousAnswer)
  const earlierReadings = cachedReadings.filter(cached => cached !== replacedReading)
  const reading = { value, measurementTime: toSeconds(new Date()) }
  return readingWarning({ measurementType, counterValue: '' }, reading, earlierReadings)
}
