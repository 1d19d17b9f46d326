import { rights } from '@/core/house/rights.ts'
import { assetTypes, roomLocations } from '@/core/house/trees.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { cachedResource } from '@/core/requests/cachedResource.ts'
import { membership } from '@/core/people/membership.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { keepAhead, nextReader, readAhead } from '@/entries/readAhead.ts'
import { lang } from '@/i18n/lang.ts'
import type { Mark, Tone } from '@/ui/marks.ts'
import {
  oddityOf,
  type Asset,
  type AssetConfigurationAnswer,
  type AssetMeasurement,
  type MeasurementsAnswer,
} from '@api/operations/assets.ts'
import type { QuestAsset } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'

/** What one can choose from in lists and forms. */
export const assetConfiguration = cachedResource(
  'assetManagement/listConfiguration',
  'assetConfiguration',
  ({ assetConfiguration }: AssetConfigurationAnswer) => assetConfiguration,
)

/** The quorls that keep their assets here, and where this person may do something with them. */
export const assetQuorls = (action?: 'write' | 'administrate') =>
  membership
    .getSortedQuorls()
    .filter(({ ID }) => membership.hasProduct('assets', ID) && (!action || rights.hasAccess(ID, 'asset', action)))

const tones: Record<string, Tone> = { inUse: 'done', outOfOrder: 'late' }

export const marksOf = ({ status }: Pick<Asset, 'status'>): Mark[] => {
  const known = assetConfiguration.value?.statuses
  if (!known) return []
  return status.map(key => ({
    text: known.find(one => one.key === key)?.label ?? key,
    tone: tones[key] ?? 'open',
  }))
}

/** "Cellar > Boiler room, behind the door" */
export const placeOf = ({ locationID, meta }: Pick<Asset, 'locationID' | 'meta'>) =>
  lang.list([roomLocations.getPathText(locationID), meta.locExtra])

export const typeOf = ({ assetTypeID }: Pick<Asset, 'assetTypeID'>) => assetTypes.getPathText(assetTypeID)

/** As many readings as the line on a card has. */
const inSight = 12

const measurements = 'assetManagement/measurements.json'
const readings = ajax(measurements)

/** What a counter showed last, or until some moment. */
export const lastReadings = (assetID: Id, periodEnd?: number) =>
  readings.postc<MeasurementsAnswer>({ assetID, count: inSight, ...(periodEnd && { periodEnd }) })

/** As the machine's page asks for them. */
const latest = (assetID: Id) => ({ assetID: String(assetID), count: inSight })
export const keepReadings = (assetID: Id) => keepAhead(measurements, latest(assetID))
/** Those of all meters of a checklist, which somebody is about to read. A page may have several. */
export const keepReadingsOf = (assets: QuestAsset[]) =>
  nextReader<QuestAsset>(({ ID }) => readAhead(measurements, latest(ID)))(assets)

/** Somebody may just have read it: what the device remembers serves only where the server doesn't answer soon. */
export async function freshReadings(assetID: Id) {
  const body = latest(assetID)
  const asked = ajax(measurements, { quiet: true, patience: 5_000 }).post<MeasurementsAnswer>(body)
  return asked.catch(() => readings.getStored<MeasurementsAnswer>(body))
}

/** A reading as this counter is read. */
export const readingText = (value: number | string, { decimalCount }: Partial<Pick<Asset, 'decimalCount'>>) =>
  lang.amount(Number(value), decimalCount)

type Meter = Pick<Asset, 'measurementType' | 'counterValue'> & Partial<Pick<Asset, 'decimalCount'>>
type Reading = Pick<AssetMeasurement, 'value' | 'measurementTime'>

/** Why a reading is odd: a slip of the finger is put right before anybody reckons with it. */
export const oddity = (meter: Meter, reading: Reading, former: Reading[]) =>
  oddityOf(meter, reading, former, lang, one => readingText(one, meter))

/** The same for a checklist, by what the device remembers. */
export function oddityInChecklist({ ID, measurementType = 'consumption' }: QuestAsset, value: number, former?: number) {
  const known = readings.getStored<MeasurementsAnswer>(latest(ID))?.measurements ?? []
  const replaced = known.findLast(one => Number(one.value) === former)
  return oddity(
    { measurementType, counterValue: '' },
    { value, measurementTime: toSeconds(new Date()) },
    known.filter(one => one !== replaced),
  )
}
