import { assetDates, type AssetAnswer, type AssetSaveAnswer, type AssetSaveRequest } from '../../../api/assets.ts'
import type { AssetConfigurationAnswer } from '../../../api/assets.ts'
import type { Answer, Id } from '../../../api/common.ts'
import { readDay } from '../../../api/days.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { sessionOf } from '../../core/access.ts'
import type { Database } from '../../core/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, idOrNothing, record, text, textOrNull } from '../../core/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { unixNow } from '../../core/time.ts'
import { lockFor } from '../../entries/editLocks.ts'
import { poolsOf, takeUploads } from '../../entries/files/attachments.ts'
import { forgetEntry } from '../../entries/readers.ts'
import { fieldValues, writeFieldValues } from '../../tasks/customFields.ts'
import { rulesChanged } from '../setup.ts'
import { placeOfAsset } from './assetKind.ts'
import { configurationIn, statusOfReplaced } from './configuration.ts'
import { assetRights, openAsset, requireAssets } from './rights.ts'
import { assetRecord, findableBy, findAsset, type AssetRow } from './rows.ts'
import { dataTypeOf, findType } from './typeFields.ts'

const numberOrNothing = {
  anyOf: [{ type: 'number' }, { enum: [null, ''] }, { type: 'string', pattern: '^-?[0-9]{1,12}([.][0-9]{1,6})?$' }],
}
const day = textOrNull(10)
export const fieldValue = record(
  { customFieldID: id },
  {
    numberValue: numberOrNothing,
    stringValue: textOrNull(1000),
    textValue: textOrNull(100_000),
    dateValue: textOrNull(10),
    datetimeValue: numberOrNothing,
    booleanValue: { anyOf: [{ type: 'boolean' }, { enum: [0, 1, null] }] },
  },
)
const saved = record(
  {
    basicData: record(
      { name: text(250) },
      {
        description: text(10_000),
        supplier: text(250),
        purchaseCost: numberOrNothing,
        measurementType: { enum: ['meterReading', 'consumption'] },
        ...Object.fromEntries(assetDates.map(one => [one, day])),
        locationID: idOrNothing,
        counterType: textOrNull(50),
        counterUnit: textOrNull(50),
        counterValue: numberOrNothing,
        counterFactor: numberOrNothing,
        decimalCount: { type: 'integer', minimum: 0, maximum: 6 },
      },
    ),
    status: { type: 'array', items: text(50), minItems: 1, maxItems: 20 },
    assetTypeID: id,
  },
  {
    ticket: textOrNull(100),
    dataTypeID: idOrNothing,
    customFieldsValues: { type: 'array', items: fieldValue, maxItems: 200, nullable: true },
    meta: record({}, { locExtra: text(250) }),
    quorlID: idOrNothing,
    assetID: idOrNothing,
    replacedAssetID: idOrNothing,
  },
)

const numberOf = (value: unknown) => (value === null || value === undefined || value === '' ? null : Number(value))

/** A number that names a node of another quorl, or of another tree, is refused. */
export function nodeOf(db: Database, tree: string, quorlID: number, ID: unknown): number | null {
  if (!Number(ID)) return null
  const node = db.get<{ ID: number }>(
    'SELECT ID FROM treeNodes WHERE tree = ? AND quorlID = ? AND ID = ? AND parentID IS NOT NULL',
    tree,
    quorlID,
    Number(ID),
  )
  if (!node) throw new Refusal(400, 'Somebody else has deleted this place or type')
  return node.ID
}

function columnsOf(db: Database, quorlID: number, { basicData, status, assetTypeID, meta = {} }: AssetSaveRequest) {
  const { name, description = '', supplier = '', counterType } = basicData
  const { locExtra = '' } = meta
  const texts = { name: name.trim(), description, supplier }
  if (!texts.name) throw new Refusal(400, 'Please enter name')
  const typeID = nodeOf(db, 'assetTypes', quorlID, assetTypeID)
  if (!typeID) throw new Refusal(400, 'Please choose a type')
  return {
    ...texts,
    ...findableBy({ ...texts, locExtra }),
    purchaseCost: numberOf(basicData.purchaseCost),
    ...Object.fromEntries(assetDates.map(one => [one, readDay(basicData[one]) ?? null])),
    locationID: nodeOf(db, 'locations', quorlID, basicData.locationID),
    meta: JSON.stringify(locExtra ? { locExtra } : {}),
    status: JSON.stringify(status),
    assetTypeID: typeID,
    measurementType: basicData.measurementType ?? 'meterReading',
    counterType: counterType || null,
    counterUnit: (counterType && basicData.counterUnit) || null,
    counterValue: counterType ? numberOf(basicData.counterValue) : null,
    counterFactor: (counterType && numberOf(basicData.counterFactor)) || 1,
    decimalCount: (counterType && basicData.decimalCount) || 0,
    lastChange: unixNow(),
  }
}

/** Adds one, without its files. */
export function addAsset(
  db: Database,
  { quorlID, userID }: { quorlID: number; userID: number },
  body: AssetSaveRequest,
  replacedAssetID: number | null = null,
): number {
  const columns = columnsOf(db, quorlID, body)
  const { customFieldPoolID } = writeFieldValues(db, quorlID, body)
  const created = { quorlID, replacedAssetID, createrID: userID, createTime: columns.lastChange }
  return db.insert('assets', { ...columns, customFieldPoolID, ...created })
}

function changeAsset(db: Database, former: AssetRow, body: AssetSaveRequest): number {
  const columns = columnsOf(db, former.quorlID, body)
  const { customFieldPoolID } = writeFieldValues(db, former.quorlID, body, { ...former, dataTypeID: null })
  db.update('assets', former.ID, { ...columns, customFieldPoolID })
  return former.ID
}

/** The rounds go on with the new one. What was done with the old one stays with it. */
function handOnRounds(db: Database, old: AssetRow, newID: number, name: string) {
  const unit = db.get<{ ID: number }>("SELECT ID FROM workUnits WHERE type = 'asset' AND objID = ?", old.ID)
  if (!unit) return
  const unitID = db.insert('workUnits', { quorlID: old.quorlID, type: 'asset', objID: newID, name })
  db.run('UPDATE roomTypeUnits SET unitID = ? WHERE unitID = ?', unitID, unit.ID)
  endRounds(db, old)
}

/** Nothing is to be done with it any more. */
function endRounds(db: Database, { ID }: AssetRow) {
  const units = "(SELECT ID FROM workUnits WHERE type = 'asset' AND objID = ?)"
  db.run(`DELETE FROM works WHERE unitID IN ${units} AND status NOT IN ('done', 'inactive')`, ID)
  db.run("UPDATE workUnits SET isActive = 0 WHERE type = 'asset' AND objID = ?", ID)
}

function save(request: FastifyRequest<{ Body: AssetSaveRequest }>): AssetRow {
  const { server, body } = request
  const { db } = server
  const { userID } = sessionOf(request)
  const former = Number(body.assetID) ? openAsset(request, body.assetID!, 'edit') : undefined
  const replaced = !former && Number(body.replacedAssetID) ? openAsset(request, body.replacedAssetID!) : undefined
  const quorlID = former?.quorlID ?? requireAssets(request, Number(body.quorlID), 'write')
  if (replaced && replaced.quorlID !== quorlID) throw new Refusal(400, 'This asset belongs to another quorl')

  return db.transaction(() => {
    const ID = former ? changeAsset(db, former, body) : addAsset(db, { quorlID, userID }, body, replaced?.ID)
    takeUploads(db, { ticket: body.ticket, userID }, placeOfAsset(ID))
    const asset = findAsset(db, ID)!
    if (former && former.name !== asset.name) {
      db.run("UPDATE workUnits SET name = ? WHERE type = 'asset' AND objID = ?", asset.name, ID)
    }
    if (replaced) {
      db.update('assets', replaced.ID, { status: JSON.stringify([statusOfReplaced]), lastChange: asset.lastChange })
      handOnRounds(db, replaced, ID, asset.name)
      rulesChanged(db, quorlID)
    }
    return asset
  })
}

/** One asset: read, saved and deleted. */
export function singleAssets(app: FastifyInstance) {
  const { db } = app

  app.get('/assetManagement/listConfiguration', (request): AssetConfigurationAnswer => ({
    success: true,
    assetConfiguration: configurationIn(textsFor(db, sessionOf(request).userID)),
  }))

  app.post<{ Body: { assetID: Id } }>(
    '/assetManagement/detail',
    { schema: { body: record({ assetID: id }) } },
    (request): AssetAnswer => {
      const asset = openAsset(request, request.body.assetID)
      const { userID } = sessionOf(request)
      const files = poolsOf(db, placeOfAsset(asset.ID)).get('')
      return {
        success: true,
        assets: {
          ...assetRecord(asset, asset.assetTypeID ? dataTypeOf(db, asset.assetTypeID) : 0),
          customFieldValuesList: asset.customFieldPoolID ? fieldValues(db, asset.customFieldPoolID) : [],
          ...(files && { attachementPool: files.attachementPool }),
          attachements: files?.attachements ?? [],
        },
        currentUserRights: assetRights(db, userID, asset.quorlID),
        ...lockFor(db, placeOfAsset(asset.ID), userID),
      }
    },
  )

  app.post<{ Body: AssetSaveRequest }>(
    '/assetManagement/save',
    { schema: { body: saved } },
    (request): AssetSaveAnswer => {
      const row = save(request)
      return { success: true, asset: assetRecord(row, dataTypeOf(db, findType(db, row.assetTypeID!)!.ID)) }
    },
  )

  app.post<{ Params: { ID: string } }>('/assetManagement/deleteAsset/:ID', (request): Answer => {
    const asset = openAsset(request, request.params.ID, 'delete')
    db.transaction(() => {
      endRounds(db, asset)
      db.run("DELETE FROM tagObjects WHERE objType = 'asset' AND objID = ?", asset.ID)
      forgetEntry(db, placeOfAsset(asset.ID))
      db.run('DELETE FROM assets WHERE ID = ?', asset.ID)
      rulesChanged(db, asset.quorlID)
    })
    return { success: true }
  })
}
