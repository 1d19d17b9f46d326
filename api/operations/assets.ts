import type { AttachmentPool, AttachmentRecord } from '../entries/attachments.ts'
import type { LookUp } from '../texts/catalog.ts'
import type { QuestAsset } from '../tasks/checklists.ts'
import type { Answer, Id } from '../common.ts'
import type { CustomField, CustomFieldValue } from '../tasks/customFields.ts'
import type { TagType } from './tags.ts'
import type { Editing } from '../entries/templates.ts'
import type { TreeByQuorl } from '../house/trees.ts'
import type { WorkGroup } from './works/records.ts'

/** What the hotel no longer has is in no other state, and nothing is done with it. */
export const outOfUse = ['replaced', 'disposed']

export const assetDates = ['purchaseDate', 'firstUseDate', 'warrantyEnd', 'endOfLife'] as const
export type AssetDate = (typeof assetDates)[number]

/** What a counter tells: all that went through it so far, or what was used since it was read last. */
export type MeasurementType = 'meterReading' | 'consumption'

export interface AssetCounter {
  /** Empty without a counter. */
  counterType: string
  counterUnit: string
  /** What it showed at first. */
  counterValue: number | string
  counterFactor: number | string
  decimalCount: number
}

/** Anything that is looked after for years: a boiler, a lift, a fire door. Its days come as "YYYY-MM-DD", or empty. */
export interface Asset extends Record<AssetDate, string>, AssetCounter {
  ID: Id
  quorlID: Id
  name: string
  description: string
  supplier: string
  purchaseCost: number | string
  measurementType: MeasurementType
  /** A node of the tree of places; 0 without one. */
  locationID: Id
  /** More about where it is. */
  meta: { locExtra?: string }
  /** The keys of its statuses. */
  status: string[]
  assetTypeID: Id
  dataTypeID: Id
  customFieldPoolID: Id
  replacedAssetID: Id
  createrID: Id
  /** Unix seconds. */
  createTime: number
}

/** What a checklist tells of a machine whose meter is read there. */
export const questAsset = (asset: Asset): QuestAsset => ({
  ID: asset.ID,
  name: asset.name,
  counterType: asset.counterType,
  measurementType: asset.measurementType,
  unit: asset.counterUnit,
  counterFactor: Number(asset.counterFactor) || 1,
})

/** With all that its own screen shows. */
export interface AssetDetails extends Asset {
  customFieldValuesList: CustomFieldValue[]
  attachementPool?: AttachmentPool & { ID: Id }
  attachements: AttachmentRecord[]
}

export interface AssetRights {
  write: boolean
  edit: boolean
  delete: boolean
  /** Give it tags, and take them away. */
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
  /** Looks for words. */
  q?: string
  first?: Id | null
  /** More dates, each between days of its own. */
  dateFilters?: { dateFilter: string; periodStart: string; periodEnd: string }[]
  /** Only those with a counter. */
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

/** What one can choose from in the forms of assets. */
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

/** POST assetManagement/save. What isn't there is empty from then on. */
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
  /** Of a new one. */
  quorlID?: Id
  /** The one that is changed. */
  assetID?: Id
  /** The one in whose place it comes. */
  replacedAssetID?: Id
  editVersion?: Id
}

export interface AssetSaveAnswer extends Answer, Editing {
  asset: Asset
}

/** What a counter showed. */
export interface AssetMeasurement {
  ID: Id
  value: number
  /** Unix seconds. */
  measurementTime: number
  createrID: Id
  /** Who corrected it last, and when. */
  lastEditInfo?: { createrID: Id; measurementTime: number }
  /** Whether this person may correct it, or take it away. */
  mayEdit: boolean
}

/** POST assetManagement/measurements.json, with the period in unix seconds. The oldest comes first. */
export interface MeasurementsRequest {
  assetID: Id
  periodStart?: number
  periodEnd?: number
  /** Only the newest so many. */
  count?: number
}

export interface MeasurementsAnswer extends Answer {
  measurements: AssetMeasurement[]
  /** There are older ones in this time. */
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

/** It was done; a warning says what is odd about it. */
export interface MeasurementAnswer extends Answer {
  warningMessage?: string
}

/** Hangs at a door or a machine, to be held against a phone or scanned. */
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

/** The maintenance of an asset on one day. What is still far ahead has no `ID` yet. */
export type AssetWork = Pick<
  WorkGroup,
  'ID' | 'quorlID' | 'userID' | 'routineID' | 'routineType' | 'workStatus' | 'date' | 'dueSince'
> & {
  /** Local midnight in unix seconds. */
  day: number
  since?: number
  tasks: { ID: Id; name: string; routineID: Id; superSettingGroupID: Id }[]
}

type Reading = Pick<AssetMeasurement, 'value' | 'measurementTime'>

/** So many times what was used in a day so far is a digit too many. */
const tooMuch = 10

/** What is odd about a reading, in words, though a new meter begins at nought. The former ones come in their order. */
export function oddityOf(
  { measurementType, counterValue }: Pick<Asset, 'measurementType' | 'counterValue'>,
  reading: Reading,
  former: Reading[],
  { t }: LookUp,
  show: (value: number) => string,
): string | undefined {
  const countsUp = measurementType === 'meterReading'
  const before = former.at(-1)?.value ?? (counterValue === '' ? undefined : Number(counterValue))
  if (countsUp && before !== undefined && reading.value < before) {
    return t('This is less than the last time: %number', 'asset', { '%number': show(before) })
  }
  const last = [...former.slice(-5), reading]
  const uses = last.slice(1).map(({ value, measurementTime }, at) => {
    const days = (measurementTime - last[at]!.measurementTime) / 86_400
    return (countsUp ? value - last[at]!.value : value) / Math.max(days, 1)
  })
  const use = uses.pop() ?? 0
  const highest = Math.max(0, ...uses)
  if (!highest || use <= tooMuch * highest) return undefined
  return t('This makes %number a day. So far it was %highest at most.', 'asset', {
    '%number': show(Number(use.toPrecision(3))),
    '%highest': show(Number(highest.toPrecision(3))),
  })
}
