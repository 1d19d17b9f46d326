import type { Asset, MeasurementType } from '../../../api/operations/assets.ts'
import { formatDay, type Day } from '../../../api/time/days.ts'
import { foldWords, otherSpellings } from '../../../api/texts/words.ts'
import type { Database } from '../../core/data/database.ts'

export interface AssetRow {
  ID: number
  quorlID: number
  name: string
  description: string
  supplier: string
  purchaseCost: number | null
  purchaseDate: Day | null
  firstUseDate: Day | null
  warrantyEnd: Day | null
  endOfLife: Day | null
  locationID: number | null
  meta: string
  status: string
  assetTypeID: number | null
  customFieldPoolID: number | null
  measurementType: MeasurementType
  counterType: string | null
  counterUnit: string | null
  counterValue: number | null
  counterFactor: number
  decimalCount: number
  replacedAssetID: number | null
  createrID: number
  createTime: number
  lastChange: number
}

export const findAsset = (db: Database, ID: number) => db.get<AssetRow>('SELECT * FROM assets WHERE ID = ?', ID)

const dateText = (day: Day | null): string => (day === null ? '' : formatDay(day))

export const assetRecord = (row: AssetRow, dataTypeID = 0): Asset => ({
  type: 'asset',
  ID: row.ID,
  quorlID: row.quorlID,
  name: row.name,
  description: row.description,
  supplier: row.supplier,
  purchaseCost: row.purchaseCost ?? '',
  measurementType: row.measurementType,
  purchaseDate: dateText(row.purchaseDate),
  firstUseDate: dateText(row.firstUseDate),
  warrantyEnd: dateText(row.warrantyEnd),
  endOfLife: dateText(row.endOfLife),
  locationID: row.locationID ?? 0,
  meta: JSON.parse(row.meta),
  status: JSON.parse(row.status),
  assetTypeID: row.assetTypeID ?? 0,
  dataTypeID,
  customFieldPoolID: row.customFieldPoolID ?? 0,
  counterType: row.counterType ?? '',
  counterUnit: row.counterUnit ?? '',
  counterValue: row.counterValue ?? '',
  counterFactor: row.counterFactor,
  decimalCount: row.decimalCount,
  replacedAssetID: row.replacedAssetID ?? 0,
  createrID: row.createrID,
  createTime: row.createTime,
})

/** Returns the columns by which assets are sorted and found. Write them whenever one of these texts changes. */
export function searchColumns(texts: Record<'name' | 'description' | 'supplier' | 'locExtra', string>) {
  const { name, description, supplier, locExtra } = texts
  const allTexts = [name, description, supplier, locExtra].join(' ')
  const words = [...foldWords(allTexts), ...otherSpellings(allTexts)]
  const nameWords = foldWords(name).join(' ')
  return {
    // Each word begins with a space, so that the search finds the beginnings of words.
    words: ` ${words.join(' ')}`,
    // With leading zeros, "Lift 2" comes before "Lift 10".
    sortName: nameWords.replace(/\d+/g, number => number.padStart(12, '0')),
  }
}
