import type { AssetDate } from '../../../../api/operations/assets.ts'
import type { CustomField } from '../../../../api/tasks/customFields.ts'
import { foldWords } from '../../../../api/texts/words.ts'
import { spokenLanguages } from '../../../core/languages.ts'
import type { ReadRow } from '../../../core/paper/readSheet.ts'
import { textsOf, type Texts } from '../../../core/texts.ts'

export type UsualColumn = 'name' | 'assetType' | 'location' | 'description' | 'supplier' | 'purchaseCost' | AssetDate

/** As the form calls them. */
export const labelsIn = ({ t }: Texts): Record<UsualColumn, string> => ({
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

/** Who fills the table may read the app in another language than who imports it. */
const usualColumns = () =>
  new Map(
    spokenLanguages().flatMap(id =>
      Object.entries(labelsIn(textsOf(id))).map(([column, label]) => [keyOf(label), column as UsualColumn]),
    ),
  )

/** What stands in which column, as the first row says. */
export function readHead({ cells }: ReadRow, fields: CustomField[]) {
  const usual = usualColumns()
  const own = new Map(fields.map(field => [keyOf(field.name), field]))
  const places = new Map<UsualColumn | CustomField, number>()
  const unknownColumns: string[] = []
  cells.forEach((cell, at) => {
    const label = String(cell).trim()
    const column = usual.get(keyOf(label)) ?? own.get(keyOf(label))
    if (column && !places.has(column)) places.set(column, at)
    else if (label) unknownColumns.push(label)
  })
  return { places, unknownColumns, customFields: fields.filter(field => places.has(field)) }
}
