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
function standardColumns(): Map<string, StandardColumn> {
  const columns = new Map<string, StandardColumn>()
  for (const language of translatedLanguages()) {
    const labels = Object.entries(labelsIn(textsOf(language))) as [StandardColumn, string][]
    for (const [column, label] of labels) columns.set(keyOf(label), column)
  }
  return columns
}

/** Finds the columns by the labels in the first row. */
export function readHead({ cells }: ReadRow, fields: CustomField[]) {
  const columnsByLabel = standardColumns()
  const fieldsByLabel = new Map(fields.map(field => [keyOf(field.name), field]))
  const columnIndexes = new Map<StandardColumn | CustomField, number>()
  const unknownColumns: string[] = []
  for (const [index, cell] of cells.entries()) {
    const label = String(cell).trim()
    const column = columnsByLabel.get(keyOf(label)) ?? fieldsByLabel.get(keyOf(label))
    // If two columns have the same label, the first one counts.
    if (column && !columnIndexes.has(column)) columnIndexes.set(column, index)
    else if (label) unknownColumns.push(label)
  }
  return { columnIndexes, unknownColumns, customFields: fields.filter(field => columnIndexes.has(field)) }
}
