import { plainText } from '@/core/text.ts'
import { getDateFromText, getDateText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { customValues } from '@/tasks/detail/customValues.ts'
import { hasDuplicate, lacksLocation, lacksType, unclearTypes, type AssetImportRow } from '@api/assetImport.ts'
import type { CustomField } from '@api/customFields.ts'

/** What is odd about the rows, counted. */
export function warningsOf(rows: AssetImportRow[]): string[] {
  const [names, types, locations] = [hasDuplicate, lacksType, lacksLocation].map(is => rows.filter(is).length) as [
    number,
    number,
    number,
  ]
  const unreadable = rows.filter(({ problems }) => problems.length).length
  const texts: [number, string][] = [
    [unreadable, lang.tn('row has an error and is left out', 'rows have errors and are left out', unreadable, 'asset')],
    [
      names,
      lang.tn(
        'asset has name duplication either in DB or in selected import file',
        'assets have name duplication either in DB or in selected import file',
        names,
        'asset',
      ),
    ],
    [
      types,
      lang.tn(
        'asset either has no asset type or ambiguous asset type',
        'assets either have no asset type or ambiguous asset type',
        types,
        'asset',
      ),
    ],
    [
      locations,
      lang.tn(
        'asset either has no location or ambiguous location',
        'assets either have no location or ambiguous location',
        locations,
        'asset',
      ),
    ],
  ]
  return texts.flatMap(([count, text]) => (count ? `${count} ${text}` : []))
}

const named = (text: string, value: string) => (value ? `${text}: ${value}` : text)

/** Why a row can't be imported, and what one should know before one does. */
export const troublesOf = (row: AssetImportRow) => ({
  errors: [
    ...row.problems,
    ...(!row.assetTypeName ? [lang.t('The type is missing', 'asset')] : []),
    ...(unclearTypes.includes(row.assetTypeName) ? [named(lang.t(row.assetTypeName, 'asset'), row.unclearType)] : []),
  ],
  warnings: [
    ...(row.duplicateEntryDB ? [lang.t('There is an asset of this name already', 'asset')] : []),
    ...(row.duplicateEntryFile ? [lang.t('The file has this name more than once', 'asset')] : []),
    ...(lacksLocation(row) ? [named(lang.t(row.roomLocation, 'asset'), row.unclearLocation)] : []),
  ],
})

const dateText = (day: string) => getDateText(getDateFromText(day) || null)

/** All else that would be saved. */
export const factsOf = (row: AssetImportRow, fields: CustomField[]): string =>
  [
    [lang.t('Description', 'asset'), row.description],
    [lang.t('Supplier', 'asset'), row.supplier],
    [lang.t('Purchase cost', 'asset'), row.purchaseCost === null ? '' : lang.number(row.purchaseCost)],
    [lang.t('Purchase date', 'asset'), dateText(row.purchaseDate)],
    [lang.t('First use date', 'asset'), dateText(row.firstUseDate)],
    [lang.t('Warranty end', 'asset'), dateText(row.warrantyEnd)],
    [lang.t('End of life', 'asset'), dateText(row.endOfLife)],
    ...customValues(fields, row.customFieldsValues).map(({ name, text, isMarkup }) => [
      name,
      isMarkup ? plainText(text) : text,
    ]),
  ]
    .flatMap(([label, text]) => (text ? `${label}: ${text}` : []))
    .join(' · ')
