import type { AssetCheckAnswer, AssetImportRow } from '../../../../api/operations/assetImport.ts'
import { assetDates } from '../../../../api/operations/assets.ts'
import type { CustomField } from '../../../../api/tasks/customFields.ts'
import type { Database } from '../../../core/data/database.ts'
import { dateOrderIn } from '../../../core/org/dateOrder.ts'
import { timezoneOf } from '../../../core/org/people.ts'
import { formatDay } from '../../../core/time/localTime.ts'
import type { TreeNode } from '../../../core/org/trees.ts'
import type { ReadCell, ReadRow, ReadTable } from '../../../core/documents/readSheet.ts'
import { textsFor } from '../../../core/texts.ts'
import { dataTypeOf, fieldsOfType } from '../typeFields.ts'
import { labelsIn, readHead, type StandardColumn } from './columns.ts'
import { decimalSignOf, parseDateAndTime, readFieldValue, readNumber, type CellContext } from './readCells.ts'
import { treeNames } from './treeNames.ts'

const nameKey = (name: string) => name.replace(/\s+/g, ' ').toLowerCase()

const knownNames = (db: Database, quorlID: number) =>
  new Set(
    db.all<{ name: string }>('SELECT name FROM assets WHERE quorlID = ?', quorlID).map(({ name }) => nameKey(name)),
  )

const maxLengths = { name: 250, supplier: 250, description: 10_000, location: 250 }

export interface ImportTarget {
  quorlID: number
  userID: number
  /** The type of the assets whose row doesn't name one. */
  type?: TreeNode
  /** The hotel's custom fields. */
  fields: CustomField[]
}

/** Converts each row to an asset, with a list of problems. Returns undefined if no column contains the names. */
export function checkRows(db: Database, table: ReadTable, { quorlID, userID, type, fields }: ImportTarget) {
  const texts = textsFor(db, userID)
  const { t, locale } = texts
  const labels = labelsIn(texts)
  const [head, ...rows] = table.rows
  const answer: Omit<AssetCheckAnswer, 'success'> = { importDataList: [], customFields: [], unknownColumns: [] }
  if (!head || !rows.length) return answer

  const { places: columnIndexes, ...columns } = readHead(head, fields)
  if (!columnIndexes.has('name')) return undefined
  Object.assign(answer, columns)
  const context: CellContext = {
    decimalSign: decimalSignOf(locale),
    firstDay: table.firstDay,
    order: dateOrderIn(db, quorlID),
    timezone: timezoneOf(db, userID),
    yes: t('Yes', 'tasks'),
    no: t('No', 'tasks'),
  }
  const types = treeNames(db, 'assetTypes', quorlID)
  const locations = treeNames(db, 'locations', quorlID)
  const existingNames = knownNames(db, quorlID)

  const typeInfos = new Map<number, { dataTypeID: number; fieldIDs: Set<number> }>()
  function typeInfo(typeID: number) {
    const info = typeInfos.get(typeID) ?? {
      dataTypeID: dataTypeOf(db, typeID),
      fieldIDs: new Set(fieldsOfType(db, typeID).map(({ ID }) => Number(ID))),
    }
    typeInfos.set(typeID, info)
    return info
  }

  function readRow({ line, cells }: ReadRow): AssetImportRow {
    const problems: string[] = []
    const cellOf = (column: StandardColumn | CustomField): ReadCell => cells[columnIndexes.get(column) ?? -1] ?? ''
    function textOf(column: keyof typeof maxLengths): string {
      const text = String(cellOf(column)).trim()
      if (text.length > maxLengths[column]) problems.push(t('%name is too long', 'asset', { '%name': labels[column] }))
      return text
    }
    /** If a cell can't be read, adds a problem and leaves the field empty. */
    function read<Value>(label: string, cell: ReadCell, reader: () => Value | undefined): Value | undefined {
      if (String(cell).trim() === '') return undefined
      const value = reader()
      if (value === undefined) {
        problems.push(
          t('%name can’t be read: %value', 'asset', { '%name': label, '%value': String(cell).slice(0, 100) }),
        )
      }
      return value
    }

    const name = textOf('name')
    if (!name) problems.push(t('The name is missing', 'asset'))
    const typeText = String(cellOf('assetType')).trim().slice(0, 250)
    const foundTypes = type ? [{ ID: type.ID, path: type.name }] : typeText ? types.find(typeText) : []
    const assetType = foundTypes.length === 1 ? foundTypes[0] : undefined
    const locationText = textOf('location').slice(0, maxLengths.location)
    // "Cellar > Store, behind the door" is a location with a remark.
    let locationPath = locationText
    while (locationPath && !locations.find(locationPath).length)
      locationPath = locationPath.slice(0, Math.max(locationPath.lastIndexOf(','), 0))
    const foundLocations = locations.find(locationPath)
    const location = foundLocations.length === 1 ? foundLocations[0] : undefined
    const remark = location ? locationText.slice(locationPath.length + 1).trim() : locationText
    const { dataTypeID, fieldIDs } = assetType ? typeInfo(assetType.ID) : { dataTypeID: 0, fieldIDs: undefined }
    const costs = cellOf('purchaseCost')

    return {
      line,
      name,
      description: textOf('description'),
      supplier: textOf('supplier'),
      // A price never has three decimals: "12.500" means thousands in any language.
      purchaseCost: read(labels.purchaseCost, costs, () => readNumber(costs, '')) ?? null,
      ...(Object.fromEntries(
        assetDates.map(date => {
          const clock = read(labels[date], cellOf(date), () => parseDateAndTime(cellOf(date), context))
          return [date, clock ? formatDay(clock.day) : '']
        }),
      ) as Record<(typeof assetDates)[number], string>),
      duplicateEntryDB: existingNames.has(nameKey(name)),
      duplicateEntryFile: false,
      assetTypeID: assetType?.ID ?? 0,
      assetTypeName: assetType?.path ?? (foundTypes.length ? 'Ambiguous type' : typeText && 'Type not found'),
      dataTypeID,
      locationID: location?.ID ?? 0,
      roomLocation: location
        ? [location.path, remark].filter(Boolean).join(', ')
        : foundLocations.length
          ? 'Ambiguous location'
          : locationText && 'Location not found',
      unclearType: assetType ? '' : typeText,
      unclearLocation: remark,
      customFieldsValues: answer.customFields.flatMap(field => {
        const cell = cellOf(field)
        if (!fieldIDs?.has(Number(field.ID))) {
          // If the assets have several types, some columns only apply to some of them.
          const text = String(cell).trim().slice(0, 100)
          if (fieldIDs && text)
            problems.push(t('This type has no “%name”: %value', 'asset', { '%name': field.name, '%value': text }))
          return []
        }
        const value = read(field.name, cell, () => readFieldValue(field, cell, context))
        return value ? { customFieldID: field.ID, ...value } : []
      }),
      problems,
    }
  }

  answer.importDataList = rows.map(readRow)
  const byName = Map.groupBy(answer.importDataList, ({ name }) => nameKey(name))
  for (const row of answer.importDataList)
    row.duplicateEntryFile = !!row.name && byName.get(nameKey(row.name))!.length > 1
  return answer
}
