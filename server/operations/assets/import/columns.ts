import type { AssetDate } from '../../../../api/operations/assets.ts'
import type { CustomField } from '../../../../api/tasks/customFields.ts'
import { foldWords } from '../../../../api/texts/words.ts'
import { translatedLanguages } from '../../../core/languages.ts'
import type { ReadRow } from '../../../core/documents/readSheet.ts'
import { textsOf, type Texts } from '../../../core/texts.ts'

export type StandardColumn = 'name' | 'assetType' | 'location' | 'description' | 'supplier' | 'purchaseCost' | AssetDate

/** Returns the column names of an import file. They are the same as the labels in the form. */
export const labelsIn = ({ t }: Texts): Record<StandardColumn, string> => ({
  name: t('Name', 'asset'),
  assetType: t('Type', 'asset'),
  location: t('Location', 'asset'),
  description: t('Description', 'asset'),
  supplier: t('Supplier', 'asset'),
  purchaseCost: t('Purchase cost', 'asset'),
  purchaseDate: t('Purchase date', 'asset'),
  firstUseDate: t('First use date', 'asset'),
  warrantyEnd: t('Warranty end', 'asset'),
  endOfLife: t('End of life', 'asset'),
})

const keyOf = (label: string) => foldWords(label).join(' ')

/**
 * Returns the standard columns by their names in all languages, since the file may be in another language than that of
 * the user who imports it.
 */
const standardColumns = () =>
  new Map(
    translatedLanguages().flatMap(id =>
      Object.entries(labelsIn(textsOf(id))).map(([column, label]) => [keyOf(label), column as StandardColumn]),
    ),
  )

/** Finds the columns by the labels in the first row. */
export function readHead({ cells }: ReadRow, fields: CustomField[]) {
  const standard = standardColumns()
  const custom = new Map(fields.map(field => [keyOf(field.name), field]))
  const columnIndexes = new Map<StandardColumn | CustomField, number>()
  const unknownColumns: string[] = []
  cells.forEach((cell, at) => {
    const label = String(cell).trim()
    const column = standard.get(keyOf(label)) ?? custom.get(keyOf(label))
    if (column && !columnIndexes.has(column)) columnIndexes.set(column, at)
    else if (label) unknownColumns.push(label)
  })
  return { places: columnIndexes, unknownColumns, customFields: fields.filter(field => columnIndexes.has(field)) }
}
