import type { AssetListRequest } from './assets.ts'
import type { LookUp } from '../texts/catalog.ts'
import type { Id } from '../common.ts'

const labels = {
  name: ({ t }: LookUp) => t('Name', 'asset'),
  description: ({ t }: LookUp) => t('Description', 'asset'),
  supplier: ({ t }: LookUp) => t('Supplier', 'asset'),
  assetStatus: ({ t }: LookUp) => t('Status', 'asset'),
  assetType: ({ t }: LookUp) => t('Type', 'asset'),
  typePath: ({ t }: LookUp) => t('Type (full path)', 'asset'),
  location: ({ t }: LookUp) => t('Location', 'asset'),
  purchaseDate: ({ t }: LookUp) => t('Purchase date', 'asset'),
  purchaseCost: ({ t }: LookUp) => t('Purchase cost', 'asset'),
  firstUseDate: ({ t }: LookUp) => t('First use date', 'asset'),
  warrantyEnd: ({ t }: LookUp) => t('Warranty end', 'asset'),
  endOfLife: ({ t }: LookUp) => t('End of life', 'asset'),
  counterType: ({ t }: LookUp) => t('Meter type', 'asset'),
  counterUnit: ({ t }: LookUp) => t('Meter unit', 'asset'),
  counterValue: ({ t }: LookUp) => t('First reading', 'asset'),
  counterFactor: ({ t }: LookUp) => t('Conversion factor', 'asset'),
  additionalFeatures: ({ t }: LookUp) => t('Other details', 'asset'),
  addedOn: ({ t }: LookUp) => t('Added on', 'asset'),
  addedBy: ({ t }: LookUp) => t('Added by', 'asset'),
  url: ({ t }: LookUp) => t('Link', 'tasks'),
}

export type AssetExportField = keyof typeof labels
export const assetExportFields = Object.keys(labels) as AssetExportField[]

/** Returns the columns that an export of assets can have, in their order. */
export const assetExportColumns = (lang: LookUp) => assetExportFields.map(key => ({ key, label: labels[key](lang) }))

export type TableFormat = 'csv' | 'xlsx'

/** POST assetManagement/amExport/assets: all assets that match the filters of the list. */
export interface AssetExportRequest extends AssetListRequest {
  reportFields: AssetExportField[]
  format?: TableFormat
}

/** POST assetManagement/amExport/assetmeasurements: meter readings of all assets that match the filters of the list. */
export interface ReadingsExportRequest extends AssetListRequest {
  /** "all", or the name of a period. The client also sends the dates of the period. */
  duration: string
  /** "DD.MM.YYYY" */
  fromDate?: string
  toDate?: string
  format?: TableFormat
}

/** POST mobileTags/exportZIP */
export interface TagPicturesRequest {
  quorlID: Id
  /** IDs of the tags. */
  tagData: Id[]
}
