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

interface WarningKind {
  isAffected(row: AssetImportRow): unknown
  text(count: number): string
}
const warningKinds: WarningKind[] = [
  {
    isAffected: ({ problems }) => problems.length,
    text: count =>
      lang.tn(
        '%count row can’t be read and will be skipped',
        '%count rows can’t be read and will be skipped',
        count,
        'asset',
        { '%count': count },
      ),
  },
  {
    isAffected: hasDuplicate,
    text: count =>
      lang.tn(
        '%count asset has a name that’s used more than once',
        '%count assets have names that are used more than once',
        count,
        'asset',
        {
          '%count': count,
        },
      ),
  },
  {
    isAffected: lacksType,
    text: count =>
      lang.tn('%count asset has no clear type', '%count assets have no clear type', count, 'asset', {
        '%count': count,
      }),
  },
  {
    isAffected: lacksLocation,
    text: count =>
      lang.tn('%count asset has no clear location', '%count assets have no clear location', count, 'asset', {
        '%count': count,
      }),
  },
]

/** Summarises the warnings for all rows, with the number of rows for each. */
export function summarizeWarnings(rows: AssetImportRow[]): string[] {
  const warnings = warningKinds.map(({ isAffected, text }) => ({ count: rows.filter(isAffected).length, text }))
  return warnings.filter(({ count }) => count).map(({ count, text }) => text(count))
}

/** Returns what is wrong with a row. Errors prevent its import, warnings don't. */
export function rowProblems(row: AssetImportRow) {
  const errors = [...row.problems]
  if (!row.assetTypeName) errors.push(lang.t('The type is missing', 'asset'))
  if (unclearTypes.includes(row.assetTypeName)) {
    // The server sends "Type not found" or "Ambiguous type" instead of a name.
    errors.push(lang.labelled(lang.t(row.assetTypeName, 'asset'), row.unclearType))
  }
  const warnings: string[] = []
  if (row.duplicateEntryDB) warnings.push(lang.t('There is already an asset with this name', 'asset'))
  if (row.duplicateEntryFile) warnings.push(lang.t('This name appears more than once in the file', 'asset'))
  if (lacksLocation(row)) warnings.push(lang.labelled(lang.t(row.roomLocation, 'asset'), row.unclearLocation))
  return { errors, warnings }
}

const dateText = (day: string) => getDateText(getDateFromText(day) || null)

/** Returns the less important values of an imported row in one line. */
export function rowDetails(row: AssetImportRow, fields: CustomField[]): string {
  const values = [
    { name: lang.t('Description', 'asset'), text: row.description },
    { name: lang.t('Supplier', 'asset'), text: row.supplier },
    {
      name: lang.t('Purchase cost', 'asset'),
      text: row.purchaseCost === null ? '' : lang.amount(row.purchaseCost, 2),
    },
    { name: lang.t('Purchase date', 'asset'), text: dateText(row.purchaseDate) },
    { name: lang.t('First use date', 'asset'), text: dateText(row.firstUseDate) },
    { name: lang.t('Warranty end', 'asset'), text: dateText(row.warrantyEnd) },
    { name: lang.t('End of life', 'asset'), text: dateText(row.endOfLife) },
    ...customValues(fields, row.customFieldsValues).map(({ name, text, isMarkup }) => ({
      name,
      text: isMarkup ? plainText(text) : text,
    })),
  ]
  const filledValues = values.filter(({ text }) => text)
  return filledValues.map(({ name, text }) => lang.labelled(name ?? '', text)).join(' · ')
}
