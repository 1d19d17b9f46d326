import {
  oddityOf,
  questAsset,
  type AssetMeasurement,
  type MeasurementAnswer,
  type MeasurementModifyRequest,
  type MeasurementsAnswer,
  type MeasurementSaveRequest,
  type MeasurementsRequest,
} from '../../../api/operations/assets.ts'
import type { QuestAsset } from '../../../api/tasks/checklists.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { PointRead } from '../../checklists/measuring.ts'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record, text, time } from '../../core/requests/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { unixNow } from '../../core/time/time.ts'
import { mayCorrectReadings, mayReadAssets, openAsset } from './rights.ts'
import { assetRecord, findAsset, type AssetRow } from './rows.ts'

interface MeasurementRow {
  ID: number
  value: number
  measurementTime: number
  createrID: number
  editorID: number | null
  editTime: number | null
}

/** Whoever read a counter last puts a slip of her own right; all else is for those whom the settings name. */
function correctableBy(db: Database, userID: number, { ID: assetID, quorlID }: AssetRow) {
  const isNamed = mayCorrectReadings(db, userID, quorlID)
  const last = db.get<{ ID: number }>(
    'SELECT ID FROM assetMeasurements WHERE assetID = ? ORDER BY measurementTime DESC, ID DESC LIMIT 1',
    assetID,
  )
  return ({ ID, createrID }: MeasurementRow) => isNamed || (ID === last?.ID && createrID === userID)
}

function measurementRecord(row: MeasurementRow, mayEdit: boolean) {
  const { ID, value, measurementTime, createrID, editorID, editTime } = row
  const record: AssetMeasurement = { ID, value, measurementTime, createrID, mayEdit }
  if (editorID) record.lastEditInfo = { createrID: editorID, measurementTime: editTime! }
  return record
}

/** Some meters are read every few minutes. Of more than these only the newest are told. */
const most = 9000

/** The newest come first. */
const measurementsOf = (db: Database, { assetID, periodStart, periodEnd }: MeasurementsRequest, count: number) =>
  db.all<MeasurementRow>(
    `SELECT ID, value, measurementTime, createrID, editorID, editTime FROM assetMeasurements
     WHERE assetID = ? AND measurementTime BETWEEN ? AND ? ORDER BY measurementTime DESC, ID DESC LIMIT ?`,
    Number(assetID),
    periodStart ?? 0,
    periodEnd ?? Number.MAX_SAFE_INTEGER,
    count,
  )

/** Says what is odd about a value that is there already. */
function warningFor(
  db: Database,
  userID: number,
  asset: AssetRow,
  reading: Pick<MeasurementRow, 'ID' | 'value' | 'measurementTime'>,
): string | undefined {
  const former = db.all<MeasurementRow>(
    `SELECT * FROM assetMeasurements WHERE assetID = ? AND (measurementTime, ID) < (?, ?)
     ORDER BY measurementTime DESC, ID DESC LIMIT 5`,
    asset.ID,
    reading.measurementTime,
    reading.ID,
  )
  const texts = textsFor(db, userID)
  return oddityOf(assetRecord(asset), reading, former.reverse(), texts, value => value.toLocaleString(texts.locale))
}

/** The machine that is read where a point names this one, or was read for an answer: it may have been replaced by then. */
const readFor = (db: Database, assetID: number, time: number, responseID = 0): number =>
  db.get<{ ID: number }>(
    `WITH RECURSIVE line (ID, place) AS (
       SELECT ?1, 0
       UNION ALL SELECT heirID, place + 1
       FROM line JOIN assetHeirs ON assetID = line.ID JOIN assets ON assets.ID = heirID WHERE createTime <= ?2)
     SELECT coalesce((SELECT assetID FROM assetMeasurements WHERE responseID = ?3), ID) AS ID
     FROM line ORDER BY place DESC LIMIT 1`,
    assetID,
    time,
    responseID,
  )!.ID

export function findHeir(db: Database, assetID: number, time: number, responseID?: number): QuestAsset | undefined {
  const asset = findAsset(db, readFor(db, assetID, time, responseID))
  return asset && questAsset(assetRecord(asset))
}

/** What a checklist tells of the machine whose meter is read. */
export function findMeter(
  db: Database,
  assetID: number,
  { userID, quorlID }: { userID: number; quorlID: number },
): QuestAsset | undefined {
  const asset = findAsset(db, readFor(db, assetID, unixNow()))
  if (!asset?.counterType || asset.quorlID !== quorlID || !mayReadAssets(db, userID, quorlID)) return undefined
  return questAsset(assetRecord(asset))
}

/** An answer in a checklist: corrected there, it is corrected here. */
export function followPoint(db: Database, point: PointRead) {
  const { assetID, isNamed, isOfDay, responseID, quorlID, userID, value, time } = point
  const asset = findAsset(db, isNamed ? readFor(db, assetID, time, responseID) : assetID)
  const former = db.get<MeasurementRow>('DELETE FROM assetMeasurements WHERE responseID = ? RETURNING *', responseID)
  if (value === undefined || !Number.isFinite(value)) return undefined
  if (!asset?.counterType || asset.quorlID !== quorlID) {
    // Not every machine where somebody works has a meter.
    if (asset && !isNamed) return undefined
    const { t } = textsFor(db, userID)
    return t('This meter no longer exists. The reading is saved only in this checklist.', 'asset')
  }
  const row =
    isOfDay && former
      ? // Put right some days later, it is still what somebody read then.
        { ...former, value, editorID: userID, editTime: time }
      : { assetID: asset.ID, responseID, value, measurementTime: time, createrID: userID }
  const ID = db.insert('assetMeasurements', row)
  db.update('assets', asset.ID, { lastChange: unixNow() })
  return warningFor(db, userID, asset, { ...row, ID })
}

const answerWith = (warningMessage?: string): MeasurementAnswer => ({
  success: true,
  ...(warningMessage && { warningMessage }),
})

function valueOf(request: FastifyRequest, value: unknown): number {
  const { t } = textsFor(request.server.db, sessionOf(request).userID)
  if (value === undefined || value === '' || !Number.isFinite(Number(value))) {
    throw new Refusal(400, t('Please enter a number', 'asset'))
  }
  if (Number(value) < 0) throw new Refusal(400, t('A meter can’t show less than zero', 'asset'))
  return Number(value)
}

const value = { anyOf: [{ type: 'number' }, text(30)] }
/** Clocks go wrong by some minutes. */
const tolerance = 600

/** What counters showed, and what was made of it. */
export function assetMeasurements(app: FastifyInstance) {
  const { db } = app
  const period = { periodStart: time, periodEnd: time }

  app.post(
    '/assetManagement/measurements.json',
    {
      schema: {
        body: record<MeasurementsRequest>({ assetID: id }, { ...period, count: { type: 'integer', minimum: 1 } }),
      },
    },
    (request): MeasurementsAnswer => {
      const asset = openAsset(request, request.body.assetID)
      const mayEdit = correctableBy(db, sessionOf(request).userID, asset)
      const count = Math.min(request.body.count ?? most, most)
      const found = measurementsOf(db, request.body, count + 1)
      const told = found.slice(0, count).reverse()
      return {
        success: true,
        measurements: told.map(row => measurementRecord(row, mayEdit(row))),
        showMore: found.length > count,
      }
    },
  )

  app.post(
    '/assetManagement/saveMeasurement',
    {
      schema: {
        body: record<MeasurementSaveRequest>({
          data: record({ assetID: id, value, unit: text(50), measurementTime: time }),
        }),
      },
    },
    (request): MeasurementAnswer => {
      const { assetID, unit, ...data } = request.body.data
      const asset = openAsset(request, assetID, 'edit')
      const { t } = textsFor(db, sessionOf(request).userID)
      const value = valueOf(request, data.value)
      const measurementTime = Math.round(data.measurementTime)
      if (!asset.counterType || unit !== asset.counterUnit) {
        throw new Refusal(409, t('The meter of this asset has changed in the meantime', 'asset'))
      }
      if (measurementTime > unixNow() + tolerance) throw new Refusal(400, t('This is still in the future', 'asset'))
      const createrID = sessionOf(request).userID
      const ID = db.transaction(() => {
        db.update('assets', asset.ID, { lastChange: unixNow() })
        return db.insert('assetMeasurements', { assetID: asset.ID, value, measurementTime, createrID })
      })
      return answerWith(warningFor(db, createrID, asset, { ID, value, measurementTime }))
    },
  )

  app.post(
    '/assetManagement/modifyMeasurement',
    {
      schema: {
        body: record<MeasurementModifyRequest>({
          measurementID: id,
          action: { enum: ['edit', 'delete'] },
          data: record({}, { measurementType: text(50), value }),
        }),
      },
    },
    (request): MeasurementAnswer => {
      const { measurementID, action, data } = request.body
      const { userID } = sessionOf(request)
      const row = db.get<MeasurementRow & { assetID: number }>(
        'SELECT * FROM assetMeasurements WHERE ID = ?',
        Number(measurementID),
      )
      if (!row) throw new Refusal(404, 'This no longer exists.')
      const asset = openAsset(request, row.assetID)
      if (!correctableBy(db, userID, asset)(row)) throw new Refusal(403, 'You are not allowed to do this.')
      if (action === 'delete') {
        db.run('DELETE FROM assetMeasurements WHERE ID = ?', row.ID)
        return { success: true }
      }
      const value = valueOf(request, data.value)
      db.update('assetMeasurements', row.ID, { value, editorID: userID, editTime: unixNow() })
      return answerWith(warningFor(db, userID, asset, { ...row, value }))
    },
  )
}
