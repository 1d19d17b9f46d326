import {
  plausibilityWarning,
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
import type { MeterReading } from '../../checklists/meters.ts'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema, timeSchema } from '../../core/requests/schemas.ts'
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

/**
 * Returns a function that checks whether the user may correct a meter reading. Users can correct their own reading if
 * it is the last one. All others can only be corrected by the users named in the settings.
 */
function canCorrect(db: Database, userID: number, { ID: assetID, quorlID }: AssetRow) {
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

/** Some meters are read every few minutes. If there are more readings, only the newest are returned. */
const maxReadings = 9000

/** Returns the latest meter readings of an asset in a period, newest first. */
const measurementsOf = (db: Database, { assetID, periodStart, periodEnd }: MeasurementsRequest, count: number) =>
  db.all<MeasurementRow>(
    `SELECT ID, value, measurementTime, createrID, editorID, editTime FROM assetMeasurements
     WHERE assetID = ? AND measurementTime BETWEEN ? AND ? ORDER BY measurementTime DESC, ID DESC LIMIT ?`,
    Number(assetID),
    periodStart ?? 0,
    periodEnd ?? Number.MAX_SAFE_INTEGER,
    count,
  )

/** Returns a warning if the reading is implausible. It has already been stored. */
function warningFor(
  db: Database,
  userID: number,
  asset: AssetRow,
  reading: Pick<MeasurementRow, 'ID' | 'value' | 'measurementTime'>,
): string | undefined {
  const previous = db.all<MeasurementRow>(
    `SELECT * FROM assetMeasurements WHERE assetID = ? AND (measurementTime, ID) < (?, ?)
     ORDER BY measurementTime DESC, ID DESC LIMIT 5`,
    asset.ID,
    reading.measurementTime,
    reading.ID,
  )
  const texts = textsFor(db, userID)
  return plausibilityWarning(assetRecord(asset), reading, previous.reverse(), texts, value =>
    value.toLocaleString(texts.locale),
  )
}

/**
 * ID of the machine to read: the one that a checklist item names, or its successor if it was replaced before `time`. An
 * existing answer stays with the machine that was read for it.
 */
const machineToRead = (db: Database, assetID: number, time: number, responseID = 0): number =>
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

export function findSuccessor(
  db: Database,
  assetID: number,
  time: number,
  responseID?: number,
): QuestAsset | undefined {
  const asset = findAsset(db, machineToRead(db, assetID, time, responseID))
  return asset && questAsset(assetRecord(asset))
}

/** Returns the machine whose meter has to be read for a checklist item, in the format of the checklist. */
export function findMeter(
  db: Database,
  assetID: number,
  { userID, quorlID }: { userID: number; quorlID: number },
): QuestAsset | undefined {
  const asset = findAsset(db, machineToRead(db, assetID, unixNow()))
  if (!asset?.counterType || asset.quorlID !== quorlID || !mayReadAssets(db, userID, quorlID)) return undefined
  return questAsset(assetRecord(asset))
}

/** Stores the answer to a checklist item as a meter reading. A correction of the answer also corrects the reading. */
export function storeAnsweredReading(db: Database, point: MeterReading) {
  const { assetID, isNamed, isForOneDate, responseID, quorlID, userID, value, time } = point
  const asset = findAsset(db, isNamed ? machineToRead(db, assetID, time, responseID) : assetID)
  const former = db.get<MeasurementRow>('DELETE FROM assetMeasurements WHERE responseID = ? RETURNING *', responseID)
  if (value === undefined || !Number.isFinite(value)) return undefined
  if (!asset?.counterType || asset.quorlID !== quorlID) {
    // An item that doesn't name a machine refers to the one where the work is done, and not every machine has a meter.
    if (asset && !isNamed) return undefined
    const { t } = textsFor(db, userID)
    return t('This meter no longer exists. The reading is saved only in this checklist.', 'asset')
  }
  const row =
    isForOneDate && former
      ? // A later correction keeps the time and the author of the reading.
        { ...former, value, editorID: userID, editTime: time }
      : { assetID: asset.ID, responseID, value, measurementTime: time, createrID: userID }
  const ID = db.insert('assetMeasurements', row)
  db.update('assets', asset.ID, { lastChange: unixNow() })
  return warningFor(db, userID, asset, { ...row, ID })
}

const responseWith = (warningMessage?: string): MeasurementAnswer => ({
  success: true,
  ...(warningMessage && { warningMessage }),
})

function valueOf(request: FastifyRequest, value: unknown): number {
  const { t } = textsFor(request.server.db, sessionOf(request).userID)
  if (value === undefined || value === '' || !Number.isFinite(Number(value))) {
    throw new HttpError(400, t('Please enter a number', 'asset'))
  }
  if (Number(value) < 0) throw new HttpError(400, t('A meter can’t show less than zero', 'asset'))
  return Number(value)
}

const value = { anyOf: [{ type: 'number' }, stringSchema(30)] }
/** How far the time of a reading may be in the future, in seconds, since the clocks of some devices are ahead. */
const clockToleranceSeconds = 600

/** Routes for meter readings. */
export function measurementRoutes(app: FastifyInstance) {
  const { db } = app
  const period = { periodStart: timeSchema, periodEnd: timeSchema }

  app.post(
    '/assetManagement/measurements.json',
    {
      schema: {
        body: objectSchema<MeasurementsRequest>(
          { assetID: idSchema },
          { ...period, count: { type: 'integer', minimum: 1 } },
        ),
      },
    },
    (request): MeasurementsAnswer => {
      const asset = openAsset(request, request.body.assetID)
      const mayEdit = canCorrect(db, sessionOf(request).userID, asset)
      const count = Math.min(request.body.count ?? maxReadings, maxReadings)
      const rows = measurementsOf(db, request.body, count + 1)
      const shownReadings = rows.slice(0, count).reverse()
      return {
        success: true,
        measurements: shownReadings.map(row => measurementRecord(row, mayEdit(row))),
        showMore: rows.length > count,
      }
    },
  )

  app.post(
    '/assetManagement/saveMeasurement',
    {
      schema: {
        body: objectSchema<MeasurementSaveRequest>({
          data: objectSchema({ assetID: idSchema, value, unit: stringSchema(50), measurementTime: timeSchema }),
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
        throw new HttpError(409, t('The meter of this asset has changed in the meantime', 'asset'))
      }
      if (measurementTime > unixNow() + clockToleranceSeconds)
        throw new HttpError(400, t('This is still in the future', 'asset'))
      const createrID = sessionOf(request).userID
      const ID = db.transaction(() => {
        db.update('assets', asset.ID, { lastChange: unixNow() })
        return db.insert('assetMeasurements', { assetID: asset.ID, value, measurementTime, createrID })
      })
      return responseWith(warningFor(db, createrID, asset, { ID, value, measurementTime }))
    },
  )

  app.post(
    '/assetManagement/modifyMeasurement',
    {
      schema: {
        body: objectSchema<MeasurementModifyRequest>({
          measurementID: idSchema,
          action: { enum: ['edit', 'delete'] },
          data: objectSchema({}, { measurementType: stringSchema(50), value }),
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
      if (!row) throw new HttpError(404, 'This no longer exists.')
      const asset = openAsset(request, row.assetID)
      if (!canCorrect(db, userID, asset)(row)) throw new HttpError(403, 'You are not allowed to do this.')
      if (action === 'delete') {
        db.run('DELETE FROM assetMeasurements WHERE ID = ?', row.ID)
        return { success: true }
      }
      const value = valueOf(request, data.value)
      db.update('assetMeasurements', row.ID, { value, editorID: userID, editTime: unixNow() })
      return responseWith(warningFor(db, userID, asset, { ...row, value }))
    },
  )
}
