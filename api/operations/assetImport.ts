import type { AssetDate } from './assets.ts'
import type { Answer, Id } from '../common.ts'
import type { CustomField, CustomFieldValue } from '../tasks/customFields.ts'

/** POST assetManagement/load/sample */
export interface AssetSampleRequest {
  quorlID: Id
  /** Whether each row names its type, or all are of the one that is chosen. */
  assetTypeOption: 'multiple-types' | 'select-type'
  assetTypeID?: Id
}

/** POST assetManagement/import/assets */
export interface AssetCheckRequest extends AssetSampleRequest {
  /** Of the upload. */
  ticket: string
}

/** A row of the file, as it would be saved. */
export interface AssetImportRow extends Record<AssetDate, string> {
  /** Its number in the file, whose first row names the columns. */
  line: number
  name: string
  description: string
  supplier: string
  purchaseCost: number | null
  /** There is one of this name already. */
  duplicateEntryDB: boolean
  /** The file has this name more than once. */
  duplicateEntryFile: boolean
  assetTypeID: Id
  /** The type, or "Type not found", "Ambiguous type", or nothing. */
  assetTypeName: string
  dataTypeID: Id
  locationID: Id
  /** The place, or "Location not found", "Ambiguous location", or nothing. */
  roomLocation: string
  /** What the file says of the type where that isn't clear. */
  unclearType: string
  /** The same of the place, or what it says besides: "behind the door". */
  unclearLocation: string
  customFieldsValues: CustomFieldValue[]
  /** Why it can't be saved, in the person's language. */
  problems: string[]
}

export interface AssetCheckAnswer extends Answer {
  importDataList: AssetImportRow[]
  /** Those of the hotel's own fields that the file has. */
  customFields: CustomField[]
  /** Columns of the file that mean nothing here. */
  unknownColumns: string[]
}

/** So many at once the server takes in without holding up others. */
export const rowsPerRequest = 200

/** POST assetManagement/save/assets, as often as it takes for all rows. */
export interface AssetImportRequest {
  quorlID: Id
  assetsData: AssetImportRow[]
}

/** Exactly these words stand in place of a type or a place. */
export const unclearTypes = ['Type not found', 'Ambiguous type']
export const unclearLocations = ['Location not found', 'Ambiguous location']

export const hasDuplicate = (row: AssetImportRow) => row.duplicateEntryDB || row.duplicateEntryFile
export const lacksType = (row: AssetImportRow) => !row.assetTypeName || unclearTypes.includes(row.assetTypeName)
export const lacksLocation = (row: AssetImportRow) => unclearLocations.includes(row.roomLocation)

/** No asset is without a name and a type. */
export const canImport = (row: AssetImportRow) => !row.problems.length && !lacksType(row)
