import type { AttachmentPool, AttachmentRecord } from '../entries/attachments.ts'
import type { LookUp } from '../texts/catalog.ts'
import type { QuestAsset } from '../tasks/checklists.ts'
import type { Answer, Id } from '../common.ts'
import type { CustomField, CustomFieldValue } from '../tasks/customFields.ts'
import type { TagType } from './tags.ts'
import type { Editing } from '../entries/templates.ts'
import type { TreeByQuorl } from '../org/trees.ts'
import type { WorkGroup } from './works/records.ts'

/**
 * Statuses of assets that the hotel no longer has. Such an asset has no other status, and no work is planned for it.
 */
export const outOfUseStatuses = ['replaced', 'disposed']

export const assetDates = ['purchaseDate', 'firstUseDate', 'warrantyEnd', 'endOfLife'] as const
export type AssetDate = (typeof assetDates)[number]

/** Whether readings show the total since the meter was installed, or the consumption since the last reading. */
export type MeasurementType = 'meterReading' | 'consumption'

export interface AssetCounter {
  /** Type of the meter. Empty if the asset has none. */
  counterType: string
  counterUnit: string
  /** First reading. */
  counterValue: number | string
  counterFactor: number | string
  decimalCount: number
}

/** Equipment that needs maintenance: a boiler, a lift, a fire door. Dates are "YYYY-MM-DD" or empty. */
export interface Asset extends Record<AssetDate, string>, AssetCounter {
  /** Lists use this to recognize events about changed or deleted assets. */
  type?: 'asset'
  ID: Id
  quorlID: Id
  name: string
  description: string
  supplier: string
  purchaseCost: number | string
  measurementType: MeasurementType
  /** ID of a room location, or 0. */
  locationID: Id
  /** Additional description of the location. */
  meta: { locExtra?: string }
  /** Keys of the asset's statuses. */
  status: string[]
  assetTypeID: Id
  dataTypeID: Id
  customFieldPoolID: Id
  replacedAssetID: Id
  createrID: Id
  /** Unix seconds. */
  createTime: number
}

/** Returns the data that a checklist needs to record meter readings of an asset. */
export const questAsset = (asset: Asset): QuestAsset => ({
  ID: asset.ID,
  name: asset.name,
  counterType: asset.counterType,
  measurementType: asset.measurementType,
  unit: asset.counterUnit,
  counterFactor: Number(asset.counterFactor) || 1,
})

/** An asset with everything that its own page shows. */
export interface AssetDetails extends Asset {
  customFieldValuesList: CustomFieldValue[]
  attachementPool?: AttachmentPool & { ID: Id }
  attachements: AttachmentRecord[]
}

export interface AssetRights {
  write: boolean
  edit: boolean
  delete: boolean
  /** Whether the user may add and remove tags. */
  editTags: boolean
}

/** POST assetManagement/detail */
export interface AssetAnswer extends Answer {
  assets?: AssetDetails
  currentUserRights?: AssetRights
}

/** POST assetManagement/assets */
export interface AssetListRequest {
  quorlID?: Id
  name?: string
  status?: string
  sort?: string
  dateFilter?: string
  /** "DD.MM.YYYY" */
  periodStart?: string
  periodEnd?: string
  typeID?: Id | null
  locationID?: Id
  /** Search text. */
  q?: string
  first?: Id | null
  /** Filters by further dates of the asset, each with its own period. */
  dateFilters?: { dateFilter: string; periodStart: string; periodEnd: string }[]
  /** Return only assets with a meter. */
  meteringDevice?: 'Y'
}

export interface AssetListAnswer extends Answer {
  assets: Asset[]
  next?: Id
  showMore: boolean
}

interface Labelled {
  key: string
  label: string
}

/** Options in the forms of assets. */
export interface AssetConfiguration {
  statuses: Labelled[]
  counterTypes: (Labelled & { units: string[] })[]
  measurementTypes: Labelled[]
}

/** GET assetManagement/listConfiguration */
export interface AssetConfigurationAnswer extends Answer {
  assetConfiguration: AssetConfiguration
}

/** GET assetManagement/getTypes */
export interface AssetTypeTrees extends Answer {
  assetTypes: TreeByQuorl
}

/** GET assetTypes/{ID}/customFields/ */
export interface AssetFieldsAnswer extends Answer {
  customFields: (CustomField & { required: boolean })[]
}

/** POST assetManagement/save. Missing fields are emptied. */
export interface AssetSaveRequest {
  basicData: Pick<Asset, 'name'> &
    Partial<Pick<Asset, 'description' | 'supplier' | 'measurementType' | 'locationID' | 'decimalCount' | AssetDate>> & {
      purchaseCost?: number | string | null
      counterType?: string | null
      counterUnit?: string | null
      counterValue?: number | string | null
      counterFactor?: number | string | null
    }
  status: string[]
  ticket?: string | null
  assetTypeID: Id
  dataTypeID?: Id
  customFieldsValues?: CustomFieldValue[] | null
  meta?: Asset['meta']
  /** Hotel of a new asset. Not needed for an existing one. */
  quorlID?: Id
  /** Missing for a new asset. */
  assetID?: Id
  /** ID of the asset that a new one replaces. */
  replacedAssetID?: Id
  editVersion?: Id
}

export interface AssetSaveAnswer extends Answer, Editing {
  asset: Asset
}

/** A meter reading. */
export interface AssetMeasurement {
  ID: Id
  value: number
  /** Unix seconds. */
  measurementTime: number
  createrID: Id
  /** User who corrected the reading last, and when. */
  lastEditInfo?: { createrID: Id; measurementTime: number }
  /** Whether the requesting user may correct or delete the reading. */
  mayEdit: boolean
}

/** POST assetManagement/measurements.json, with the period in Unix seconds. Returns the oldest reading first. */
export interface MeasurementsRequest {
  assetID: Id
  periodStart?: number
  periodEnd?: number
  /** Maximum number of readings. The latest are returned. */
  count?: number
}

export interface MeasurementsAnswer extends Answer {
  measurements: AssetMeasurement[]
  /** Whether the period has older readings, which aren't in this response. */
  showMore: boolean
}

/** POST assetManagement/saveMeasurement */
export interface MeasurementSaveRequest {
  data: { assetID: Id; value: number | string; unit: string; measurementTime: number }
}

/** POST assetManagement/modifyMeasurement */
export interface MeasurementModifyRequest {
  measurementID: Id
  action: 'edit' | 'delete'
  data: { measurementType?: string; value?: number | string }
}

/** Response to a saved meter reading, with a warning if it is implausible. */
export interface MeasurementAnswer extends Answer {
  warningMessage?: string
}

/** A tag at a door or a machine, read by NFC or as a QR code. */
export interface SmartTag {
  ID: Id
  quorlID: Id
  typeName: TagType
  code: string
}

export interface SmartTagsAnswer extends Answer {
  listTags: SmartTag[]
}

/** POST assetManagement/workPerWorkUnit */
export interface AssetWorkAnswer extends Answer {
  work: AssetWork[]
}

/** Maintenance of an asset on one day. `ID` is missing if the work is too far ahead to have been created. */
export type AssetWork = Pick<
  WorkGroup,
  'ID' | 'quorlID' | 'userID' | 'routineID' | 'routineType' | 'workStatus' | 'date' | 'dueSince'
> & {
  /** Local midnight in Unix seconds. */
  day: number
  since?: number
  tasks: { ID: Id; name: string; routineID: Id; superSettingGroupID: Id }[]
}

type Reading = Pick<AssetMeasurement, 'value' | 'measurementTime'>

/** A daily consumption this many times higher than before is probably a typing error. */
const maxUseFactor = 10

/**
 * Returns a warning if a reading is implausible. `previousReadings` begins with the oldest one. A new meter may
 * start at 0, so the reading can be correct anyway.
 */
export function plausibilityWarning(
  { measurementType, counterValue }: Pick<Asset, 'measurementType' | 'counterValue'>,
  reading: Reading,
  previousReadings: Reading[],
  { t }: LookUp,
  show: (value: number) => string,
): string | undefined {
  // Otherwise, each reading is the consumption since the last one.
  const countsUp = measurementType === 'meterReading'
  const initialValue = counterValue === '' ? undefined : Number(counterValue)
  const previousValue = previousReadings.at(-1)?.value ?? initialValue
  if (countsUp && previousValue !== undefined && reading.value < previousValue) {
    return t('The last reading was higher: %number', 'asset', { '%number': show(previousValue) })
  }

  const previousUses = dailyUses(previousReadings.slice(-5), countsUp)
  const latestUse = dailyUses([...previousReadings.slice(-1), reading], countsUp)[0] ?? 0
  const highestUse = Math.max(0, ...previousUses)
  if (!highestUse || latestUse <= maxUseFactor * highestUse) return undefined
  return t('That’s %number a day. The highest so far was %highest.', 'asset', {
    '%number': show(Number(latestUse.toPrecision(3))),
    '%highest': show(Number(highestUse.toPrecision(3))),
  })
}

/** Returns the average consumption per day between these readings: one number less than there are readings. */
function dailyUses(readings: Reading[], countsUp: boolean): number[] {
  return readings.slice(1).map((reading, index) => {
    const previous = readings[index]!
    const days = (reading.measurementTime - previous.measurementTime) / 86_400
    const consumption = countsUp ? reading.value - previous.value : reading.value
    return consumption / Math.max(days, 1)
  })
}
