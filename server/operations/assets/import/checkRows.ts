import type { AssetCheckAnswer, AssetImportRow } from '../../../../api/operations/assetImport.ts'
import { assetDates } from '../../../../api/operations/assets.ts'
import type { CustomField } from '../../../../api/tasks/customFields.ts'
import type { Database } from '../../../core/data/database.ts'
import { dateOrderIn } from '../../../core/house/dateOrder.ts'
import { timezoneOf } from '../../../core/house/people.ts'
import { writeDay } from '../../../core/time/localTime.ts'
import type { TreeNode } from '../../../core/house/trees.ts'
import type { ReadCell, ReadRow, ReadTable } from '../../../core/paper/readSheet.ts'
import { textsFor } from '../../../core/texts.ts'
import { dataTypeOf, fieldsOfType } from '../typeFields.ts'
import { labelsIn, readHead, type UsualColumn } from './columns.ts'
import { decimalSignOf, readClock, readFieldValue, readNumber, type CellContext } from './readCells.ts'
import { treeNames } from './treeNames.ts'

const nameKey = (name: string) => name.replace(/\s+/g, ' ').toLowerCase()

const knownNames = (db: Database, quorlID: number) =>
  new Set(
    db.all<{ name: string }>('SELECT name FROM assets WHERE quorlID = ?', quorlID).map(({ name }) => nameKey(name)),
  )

const longest = { name: 250, supplier: 250, description: 10_000, location: 250 }

export interface Import {
  quorlID: number
  userID: number
  /** Of all rows, where they don't name their own. */
  type?: TreeNode
  /** That the hotel gave its assets. */
  fields: CustomField[]
}

/** What each row of a table would become, and what speaks against it. Nothing where the first one names no columns. */
export function checkRows(db: Database, table: ReadTable, { quorlID, userID, type, fields }: Import) {
  const texts = textsFor(db, userID)
  const { t, locale } = texts
  const labels = labelsIn(texts)
  const [head, ...rows] = table.rows
  const answer: Omit<AssetCheckAnswer, 'success'> = { importDataList: [], customFields: [], unknownColumns: [] }
  if (!head || !rows.length) return answer

  const { places, ...columns } = readHead(head, fields)
  if (!places.has('name')) return undefined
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
  const known = knownNames(db, quorlID)

  const ofTypes = new Map<number, { dataTypeID: number; fieldIDs: Set<number> }>()
  function ofType(typeID: number) {
    const found = ofTypes.get(typeID) ?? {
      dataTypeID: dataTypeOf(db, typeID),
      fieldIDs: new Set(fieldsOfType(db, typeID).map(({ ID }) => Number(ID))),
    }
    ofTypes.set(typeID, found)
    return found
  }

  function readRow({ line, cells }: ReadRow): AssetImportRow {
    const problems: string[] = []
    const cellOf = (column: UsualColumn | CustomField): ReadCell => cells[places.get(column) ?? -1] ?? ''
    function textOf(column: keyof typeof longest): string {
      const text = String(cellOf(column)).trim()
      if (text.length > longest[column]) problems.push(t('%name is too long', 'asset', { '%name': labels[column] }))
      return text
    }
    /** What can't be read is told, and left empty. */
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
    const found = type ? [{ ID: type.ID, path: type.name }] : typeText ? types.find(typeText) : []
    const assetType = found.length === 1 ? found[0] : undefined
    const locationText = textOf('location').slice(0, longest.location)
    // "Cellar > Store, behind the door" is a place, and more about it.
    let way = locationText
    while (way && !locations.find(way).length) way = way.slice(0, Math.max(way.lastIndexOf(','), 0))
    const foundPlaces = locations.find(way)
    const location = foundPlaces.length === 1 ? foundPlaces[0] : undefined
    const more = location ? locationText.slice(way.length + 1).trim() : locationText
    const { dataTypeID, fieldIDs } = assetType ? ofType(assetType.ID) : { dataTypeID: 0, fieldIDs: undefined }
    const costs = cellOf('purchaseCost')

    return {
      line,
      name,
      description: textOf('description'),
      supplier: textOf('supplier'),
      // No price has three decimals: "12.500" is one in thousands, whatever language somebody speaks.
      purchaseCost: read(labels.purchaseCost, costs, () => readNumber(costs, '')) ?? null,
      ...(Object.fromEntries(
        assetDates.map(date => {
          const clock = read(labels[date], cellOf(date), () => readClock(cellOf(date), context))
          return [date, clock ? writeDay(clock.day) : '']
        }),
      ) as Record<(typeof assetDates)[number], string>),
      duplicateEntryDB: known.has(nameKey(name)),
      duplicateEntryFile: false,
      assetTypeID: assetType?.ID ?? 0,
      assetTypeName: assetType?.path ?? (found.length ? 'Ambiguous type' : typeText && 'Type not found'),
      dataTypeID,
      locationID: location?.ID ?? 0,
      roomLocation: location
        ? [location.path, more].filter(Boolean).join(', ')
        : foundPlaces.length
          ? 'Ambiguous location'
          : locationText && 'Location not found',
      unclearType: assetType ? '' : typeText,
      unclearLocation: more,
      customFieldsValues: answer.customFields.flatMap(field => {
        const cell = cellOf(field)
        if (!fieldIDs?.has(Number(field.ID))) {
          // A table of several types has columns that only some of them know.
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
