import { plainText } from '@/core/text.ts'
import { getDateFromText, getDateText } from '@/core/time/dateTexts.ts'
import { lang } from '@/i18n/lang.ts'
import { customValues } from '@/tasks/detail/customValues.ts'
import {
  hasDuplicate,
  lacksLocation,
  lacksType,
  unclearTypes,
  type AssetImportRow,
} from '@api/operations/assetImport.ts'
import type { CustomField } from '@api/tasks/customFields.ts'

const warningKinds: [is: (row: AssetImportRow) => unknown, text: (count: number) => string][] = [
  [
    ({ problems }) => problems.length,
    count =>
      lang.tn(
        '%count row can’t be read and is left out',
        '%count rows can’t be read and are left out',
        count,
        'asset',
        { '%count': count },
      ),
  ],
  [
    hasDuplicate,
    count =>
      lang.tn('%count asset has a name that is taken', '%count assets have a name that is taken', count, 'asset', {
        '%count': count,
      }),
  ],
  [
    lacksType,
    count =>
      lang.tn('%count asset has no clear type', '%count assets have no clear type', count, 'asset', {
        '%count': count,
      }),
  ],
  [
    lacksLocation,
    count =>
      lang.tn('%count asset has no clear location', '%count assets have no clear location', count, 'asset', {
        '%count': count,
      }),
  ],
]

/** Summarises the warnings for all rows, with the number of rows for each. */
export const summarizeWarnings = (rows: AssetImportRow[]): string[] =>
  warningKinds.flatMap(([is, text]) => {
    const count = rows.filter(is).length
    return count ? text(count) : []
  })

/** Returns what is wrong with a row. Errors prevent its import, warnings don't. */
export const rowProblems = (row: AssetImportRow) => ({
  errors: [
    ...row.problems,
    ...(!row.assetTypeName ? [lang.t('The type is missing', 'asset')] : []),
    ...(unclearTypes.includes(row.assetTypeName)
      ? [lang.labelled(lang.t(row.assetTypeName, 'asset'), row.unclearType)]
      : []),
  ],
  warnings: [
    ...(row.duplicateEntryDB ? [lang.t('There is already an asset with this name', 'asset')] : []),
    ...(row.duplicateEntryFile ? [lang.t('The file has this name more than once', 'asset')] : []),
    ...(lacksLocation(row) ? [lang.labelled(lang.t(row.roomLocation, 'asset'), row.unclearLocation)] : []),
  ],
})

const dateText = (day: string) => getDateText(getDateFromText(day) || null)

/** Returns the less important values of an imported row in one line. */
export const rowDetails = (row: AssetImportRow, fields: CustomField[]): string =>
  [
    [lang.t('Description', 'asset'), row.description],
    [lang.t('Supplier', 'asset'), row.supplier],
    [lang.t('Purchase cost', 'asset'), row.purchaseCost === null ? '' : lang.amount(row.purchaseCost, 2)],
    [lang.t('Purchase date', 'asset'), dateText(row.purchaseDate)],
    [lang.t('First use date', 'asset'), dateText(row.firstUseDate)],
    [lang.t('Warranty end', 'asset'), dateText(row.warrantyEnd)],
    [lang.t('End of life', 'asset'), dateText(row.endOfLife)],
    ...customValues(fields, row.customFieldsValues).map(({ name, text, isMarkup }) => [
      name,
      isMarkup ? plainText(text) : text,
    ]),
  ]
    .flatMap(([label, text]) => (text ? lang.labelled(label ?? '', text) : []))
    .join(' · ')
