import { assetDates, type AssetSaveRequest } from '../../../api/operations/assets.ts'
import { parseDay } from '../../../api/time/days.ts'
import type { Database } from '../../core/data/database.ts'
import { HttpError } from '../../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  stringSchema,
  nullableStringSchema,
} from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { storeFieldValues } from '../../tasks/customFieldValues.ts'
import { searchColumns, type AssetRow } from './rows.ts'

const numberOrNothing = {
  anyOf: [{ type: 'number' }, { enum: [null, ''] }, { type: 'string', pattern: '^-?[0-9]{1,12}([.][0-9]{1,6})?$' }],
}

const day = nullableStringSchema(10)

export const fieldValue = objectSchema(
  { customFieldID: idSchema },
  {
    numberValue: numberOrNothing,
    stringValue: nullableStringSchema(1000),
    textValue: nullableStringSchema(100_000),
    dateValue: nullableStringSchema(10),
    datetimeValue: numberOrNothing,
    booleanValue: { anyOf: [{ type: 'boolean' }, { enum: [0, 1, null] }] },
  },
)

export const assetSchema = objectSchema<AssetSaveRequest>(
  {
    basicData: objectSchema(
      { name: stringSchema(250) },
      {
        description: stringSchema(10_000),
        supplier: stringSchema(250),
        purchaseCost: numberOrNothing,
        measurementType: { enum: ['meterReading', 'consumption'] },
        ...Object.fromEntries(assetDates.map(date => [date, day])),
        locationID: optionalIdSchema,
        counterType: nullableStringSchema(50),
        counterUnit: nullableStringSchema(50),
        counterValue: numberOrNothing,
        counterFactor: numberOrNothing,
        decimalCount: { type: 'integer', minimum: 0, maximum: 6 },
      },
    ),
    status: { type: 'array', items: stringSchema(50), minItems: 1, maxItems: 20 },
    assetTypeID: idSchema,
  },
  {
    ticket: nullableStringSchema(100),
    dataTypeID: optionalIdSchema,
    customFieldsValues: { type: 'array', items: fieldValue, maxItems: 200, nullable: true },
    meta: objectSchema({}, { locExtra: stringSchema(250) }),
    quorlID: optionalIdSchema,
    assetID: optionalIdSchema,
    replacedAssetID: optionalIdSchema,
    editVersion: idSchema,
  },
)

/** Converts the value of a number field. Forms send an empty text if it is empty. */
function numberOf(value: unknown): number | null {
  const isEmpty = value === null || value === undefined || value === ''
  return isEmpty ? null : Number(value)
}

/** Returns the ID of a tree node, such as a location, or throws if it isn't in this tree of the hotel. */
export function requireNode(db: Database, tree: string, quorlID: number, ID: unknown): number | null {
  if (!Number(ID)) return null
  const node = db.get<{ ID: number }>(
    'SELECT ID FROM treeNodes WHERE tree = ? AND quorlID = ? AND ID = ? AND parentID IS NOT NULL',
    tree,
    quorlID,
    Number(ID),
  )
  if (!node) throw new HttpError(400, 'Someone else has deleted this location or type')
  return node.ID
}

/** Validates the input of the asset form, and returns the columns of the asset. */
function columnsOf(db: Database, quorlID: number, { basicData, status, assetTypeID, meta = {} }: AssetSaveRequest) {
  const { description = '', supplier = '', measurementType = 'meterReading' } = basicData
  const { locExtra = '' } = meta
  const name = basicData.name.trim()
  if (!name) throw new HttpError(400, 'Please enter name')
  const typeID = requireNode(db, 'assetTypes', quorlID, assetTypeID)
  if (!typeID) throw new HttpError(400, 'Please choose a type')
  const dates = assetDates.map(date => [date, parseDay(basicData[date]) ?? null])
  return {
    name,
    description,
    supplier,
    ...searchColumns({ name, description, supplier, locExtra }),
    purchaseCost: numberOf(basicData.purchaseCost),
    ...Object.fromEntries(dates),
    locationID: requireNode(db, 'locations', quorlID, basicData.locationID),
    meta: JSON.stringify(locExtra ? { locExtra } : {}),
    status: JSON.stringify(status),
    assetTypeID: typeID,
    measurementType,
    ...counterColumnsOf(basicData),
    lastChange: unixNow(),
  }
}

/** Returns the columns that describe the meter of an asset. Without a type of meter, the other fields don't count. */
function counterColumnsOf(basicData: AssetSaveRequest['basicData']) {
  const { counterType, counterUnit, counterValue, counterFactor, decimalCount } = basicData
  if (!counterType) {
    return { counterType: null, counterUnit: null, counterValue: null, counterFactor: 1, decimalCount: 0 }
  }
  return {
    counterType,
    counterUnit: counterUnit || null,
    counterValue: numberOf(counterValue),
    counterFactor: numberOf(counterFactor) || 1,
    decimalCount: decimalCount || 0,
  }
}

/** Inserts an asset, without its files. */
export function addAsset(
  db: Database,
  { quorlID, userID }: { quorlID: number; userID: number },
  body: AssetSaveRequest,
  replacedAssetID: number | null = null,
): number {
  const columns = columnsOf(db, quorlID, body)
  const { customFieldPoolID } = storeFieldValues(db, quorlID, body)
  const created = { quorlID, replacedAssetID, createrID: userID, createTime: columns.lastChange }
  return db.insert('assets', { ...columns, customFieldPoolID, ...created })
}

/** Updates an asset, without its files. */
export function changeAsset(db: Database, previous: AssetRow, body: AssetSaveRequest) {
  const columns = columnsOf(db, previous.quorlID, body)
  const { customFieldPoolID } = storeFieldValues(db, previous.quorlID, body, { ...previous, dataTypeID: null })
  db.update('assets', previous.ID, { ...columns, customFieldPoolID })
}
