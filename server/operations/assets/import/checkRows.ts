import type { AssetCheckAnswer, AssetImportRow } from '../../../../api/operations/assetImport.ts'
import { assetDates, type AssetDate } from '../../../../api/operations/assets.ts'
import type { CustomField, CustomFieldValue } from '../../../../api/tasks/customFields.ts'
import type { Database } from '../../../core/data/database.ts'
import { dateOrderIn } from '../../../core/org/dateOrder.ts'
import { timezoneOf } from '../../../core/org/people.ts'
import { formatDay } from '../../../core/time/localTime.ts'
import type { TreeNode } from '../../../core/org/trees.ts'
import type { ReadCell, ReadRow, ReadTable } from '../../../core/documents/readSheet.ts'
import { textsFor, type Texts } from '../../../core/texts.ts'
import { dataTypeOf, fieldsOfType } from '../typeFields.ts'
import { labelsIn, readHead, type StandardColumn } from './columns.ts'
import { decimalSignOf, parseDateAndTime, readFieldValue, readNumber, type CellContext } from './readCells.ts'
import { treeNames, type TreeNames } from './treeNames.ts'

/** Returns the name without differences in case and spaces, to find duplicates. */
const nameKey = (name: string) => name.replace(/\s+/g, ' ').toLowerCase()

const maxLengths = { name: 250, supplier: 250, description: 10_000, location: 250 }

export interface ImportTarget {
  quorlID: number
  userID: number
  /** The type of the assets whose row doesn't name one. */
  type?: TreeNode
  /** The hotel's custom fields. */
  fields: CustomField[]
}

/** What is known about the hotel and the columns of the file when a row is read. */
interface ImportContext {
  texts: Texts
  /** The names of the standard columns in the user's language. */
  labels: Record<StandardColumn, string>
  columnIndexes: Map<StandardColumn | CustomField, number>
  /** The custom fields that have a column in the file. */
  customFields: CustomField[]
  cellContext: CellContext
  /** The type of all rows, if the user has selected one. */
  selectedType?: TreeNode
  types: TreeNames
  locations: TreeNames
  /** Names of the hotel's assets, by `nameKey()`. */
  existingNames: Set<string>
  infoOfType: (typeID: number) => TypeInfo
}

interface TypeInfo {
  dataTypeID: number
  /** IDs of the custom fields that assets of this type have. */
  fieldIDs: Set<number>
}

/** Converts each row to an asset, with a list of problems. Returns undefined if no column contains the names. */
export function checkRows(db: Database, table: ReadTable, target: ImportTarget) {
  const [head, ...rows] = table.rows
  const answer: Omit<AssetCheckAnswer, 'success'> = { importDataList: [], customFields: [], unknownColumns: [] }
  if (!head || !rows.length) return answer

  const { columnIndexes, customFields, unknownColumns } = readHead(head, target.fields)
  if (!columnIndexes.has('name')) return undefined
  const context = createContext(db, table, target, columnIndexes, customFields)
  const importedRows = rows.map(row => readRow(row, context))
  markDuplicates(importedRows)
  return { importDataList: importedRows, customFields, unknownColumns }
}

function createContext(
  db: Database,
  { firstDay }: ReadTable,
  { quorlID, userID, type }: ImportTarget,
  columnIndexes: ImportContext['columnIndexes'],
  customFields: CustomField[],
): ImportContext {
  const texts = textsFor(db, userID)
  const { t, locale } = texts
  const assets = db.all<{ name: string }>('SELECT name FROM assets WHERE quorlID = ?', quorlID)
  return {
    texts,
    labels: labelsIn(texts),
    columnIndexes,
    customFields,
    cellContext: {
      decimalSign: decimalSignOf(locale),
      firstDay,
      order: dateOrderIn(db, quorlID),
      timezone: timezoneOf(db, userID),
      yes: t('Yes', 'tasks'),
      no: t('No', 'tasks'),
    },
    selectedType: type,
    types: treeNames(db, 'assetTypes', quorlID),
    locations: treeNames(db, 'locations', quorlID),
    existingNames: new Set(assets.map(({ name }) => nameKey(name))),
    infoOfType: createTypeReader(db),
  }
}

/** Returns a function that loads the custom fields of a type. It loads each type only once. */
function createTypeReader(db: Database) {
  const loadedTypes = new Map<number, TypeInfo>()
  return (typeID: number): TypeInfo => {
    const info = loadedTypes.get(typeID) ?? {
      dataTypeID: dataTypeOf(db, typeID),
      fieldIDs: new Set(fieldsOfType(db, typeID).map(({ ID }) => Number(ID))),
    }
    loadedTypes.set(typeID, info)
    return info
  }
}

function markDuplicates(rows: AssetImportRow[]) {
  const rowsByName = Map.groupBy(rows, ({ name }) => nameKey(name))
  for (const row of rows) row.duplicateEntryFile = row.name !== '' && rowsByName.get(nameKey(row.name))!.length > 1
}

function readRow(row: ReadRow, context: ImportContext): AssetImportRow {
  const { labels, existingNames, cellContext } = context
  const { problems, cellOf, textOf, valueOf } = createRowReader(row, context)
  const name = textOf('name')
  if (!name) problems.push(context.texts.t('The name is missing', 'asset'))
  const assetType = findType(String(cellOf('assetType')).trim().slice(0, 250), context)
  const location = findLocation(textOf('location').slice(0, maxLengths.location), context)
  const typeInfo = assetType.assetTypeID ? context.infoOfType(assetType.assetTypeID) : undefined

  // The problems are listed in the order in which the cells are read.
  const description = textOf('description')
  const supplier = textOf('supplier')
  // A price never has three decimals: "12.500" means thousands in any language.
  const purchaseCost = valueOf(labels.purchaseCost, cellOf('purchaseCost'), cell => readNumber(cell, '')) ?? null
  const dates = assetDates.map(date => {
    const dateAndTime = valueOf(labels[date], cellOf(date), cell => parseDateAndTime(cell, cellContext))
    return [date, dateAndTime ? formatDay(dateAndTime.day) : '']
  })

  const customFieldsValues: CustomFieldValue[] = []
  for (const field of context.customFields) {
    const cell = cellOf(field)
    if (typeInfo?.fieldIDs.has(Number(field.ID))) {
      const value = valueOf(field.name, cell, () => readFieldValue(field, cell, cellContext))
      if (value) customFieldsValues.push({ customFieldID: field.ID, ...value })
      continue
    }
    // If the assets have several types, some columns only apply to some of them.
    const text = String(cell).trim().slice(0, 100)
    if (typeInfo && text) {
      const placeholders = { '%name': field.name, '%value': text }
      problems.push(context.texts.t('This type has no field “%name”: %value', 'asset', placeholders))
    }
  }

  return {
    line: row.line,
    name,
    description,
    supplier,
    purchaseCost,
    ...(Object.fromEntries(dates) as Record<AssetDate, string>),
    duplicateEntryDB: existingNames.has(nameKey(name)),
    duplicateEntryFile: false,
    ...assetType,
    dataTypeID: typeInfo?.dataTypeID ?? 0,
    ...location,
    customFieldsValues,
    problems,
  }
}

/** Returns functions that read the cells of a row, and the list to which they add what is wrong. */
function createRowReader({ cells }: ReadRow, { texts, labels, columnIndexes }: ImportContext) {
  const { t } = texts
  const problems: string[] = []

  /** Returns an empty text if the file has no such column. */
  const cellOf = (column: StandardColumn | CustomField): ReadCell => cells[columnIndexes.get(column) ?? -1] ?? ''

  function textOf(column: keyof typeof maxLengths): string {
    const text = String(cellOf(column)).trim()
    if (text.length > maxLengths[column]) problems.push(t('%name is too long', 'asset', { '%name': labels[column] }))
    return text
  }

  /** Returns undefined if the cell is empty. If it can't be read, also adds a problem. */
  function valueOf<Value>(
    label: string,
    cell: ReadCell,
    parse: (cell: ReadCell) => Value | undefined,
  ): Value | undefined {
    if (String(cell).trim() === '') return undefined
    const value = parse(cell)
    if (value === undefined) {
      const placeholders = { '%name': label, '%value': String(cell).slice(0, 100) }
      problems.push(t('%name can’t be read: %value', 'asset', placeholders))
    }
    return value
  }

  return { problems, cellOf, textOf, valueOf }
}

/** Finds the type that a row names, unless the user has selected one for all rows. */
function findType(
  text: string,
  { selectedType, types }: ImportContext,
): Pick<AssetImportRow, 'assetTypeName' | 'unclearType'> & { assetTypeID: number } {
  if (selectedType) return { assetTypeID: selectedType.ID, assetTypeName: selectedType.name, unclearType: '' }
  if (!text) return { assetTypeID: 0, assetTypeName: '', unclearType: '' }
  const matches = types.find(text)
  if (matches.length === 1) return { assetTypeID: matches[0]!.ID, assetTypeName: matches[0]!.path, unclearType: '' }
  return { assetTypeID: 0, assetTypeName: matches.length ? 'Ambiguous type' : 'Type not found', unclearType: text }
}

/** Finds the location that a row names. */
function findLocation(
  text: string,
  { locations }: ImportContext,
): Pick<AssetImportRow, 'locationID' | 'roomLocation' | 'unclearLocation'> {
  // "Cellar > Store, behind the door" is a location with a remark.
  let path = text
  while (path && !locations.find(path).length) path = path.slice(0, Math.max(path.lastIndexOf(','), 0))
  const matches = locations.find(path)
  if (matches.length === 1) {
    const location = matches[0]!
    const remark = text.slice(path.length + 1).trim()
    const roomLocation = remark ? `${location.path}, ${remark}` : location.path
    return { locationID: location.ID, roomLocation, unclearLocation: remark }
  }
  if (!text) return { locationID: 0, roomLocation: '', unclearLocation: '' }
  const roomLocation = matches.length ? 'Ambiguous location' : 'Location not found'
  return { locationID: 0, roomLocation, unclearLocation: text }
}
