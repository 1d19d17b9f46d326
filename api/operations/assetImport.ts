import type { AssetDate } from './assets.ts'
import type { Answer, Id } from '../common.ts'
import type { CustomField, CustomFieldValue } from '../tasks/customFields.ts'

/** POST assetManagement/load/sample: returns an example of a file to import. */
export interface AssetSampleRequest {
  quorlID: Id
  /** Whether each row names a type, or all rows have the type `assetTypeID`. */
  assetTypeOption: 'multiple-types' | 'select-type'
  assetTypeID?: Id
}

/** POST assetManagement/import/assets: reads an uploaded file, but doesn't save its assets yet. */
export interface AssetCheckRequest extends AssetSampleRequest {
  /** Upload ticket of the file. */
  ticket: string
}

/** A row of the file, ready to be saved. */
export interface AssetImportRow extends Record<AssetDate, string> {
  /** Row number in the file. Row 1 has the column names. */
  line: number
  name: string
  description: string
  supplier: string
  purchaseCost: number | null
  /** Whether the hotel already has an asset of this name. */
  duplicateEntryDB: boolean
  /** Whether the name occurs more than once in the file. */
  duplicateEntryFile: boolean
  assetTypeID: Id
  /** Name of the type, "Type not found", "Ambiguous type", or empty. */
  assetTypeName: string
  dataTypeID: Id
  locationID: Id
  /** Name of the location, "Location not found", "Ambiguous location", or empty. */
  roomLocation: string
  /** The type as written in the file, if it is unclear. */
  unclearType: string
  /**
   * The location as written in the file, if it is unclear. Otherwise what the file says in addition, such as "behind
   * the door".
   */
  unclearLocation: string
  customFieldsValues: CustomFieldValue[]
  /** Errors that prevent saving, in the user's language. */
  problems: string[]
}

export interface AssetCheckAnswer extends Answer {
  importDataList: AssetImportRow[]
  /** The hotel's custom fields that occur in the file. */
  customFields: CustomField[]
  /** Column names of the file that aren't supported. */
  unknownColumns: string[]
}

/** Maximum number of rows per request. More would block the server for too long. */
export const rowsPerRequest = 200

/** POST assetManagement/save/assets, repeated until all rows are saved. */
export interface AssetImportRequest {
  quorlID: Id
  assetsData: AssetImportRow[]
}

/** Placeholders in `assetTypeName` and `roomLocation`. The server sends exactly these texts. */
export const unclearTypes = ['Type not found', 'Ambiguous type']
export const unclearLocations = ['Location not found', 'Ambiguous location']

export const hasDuplicate = (row: AssetImportRow) => row.duplicateEntryDB || row.duplicateEntryFile
export const lacksType = (row: AssetImportRow) => !row.assetTypeName || unclearTypes.includes(row.assetTypeName)
export const lacksLocation = (row: AssetImportRow) => unclearLocations.includes(row.roomLocation)

export const canImport = (row: AssetImportRow) => !row.problems.length && !lacksType(row)
