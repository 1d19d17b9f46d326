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
function correctionCheck(db: Database, userID: number, { ID: assetID, quorlID }: AssetRow) {
  const mayCorrectAll = mayCorrectReadings(db, userID, quorlID)
  const lastReading = db.get<{ ID: number }>(
    'SELECT ID FROM assetMeasurements WHERE assetID = ? ORDER BY measurementTime DESC, ID DESC LIMIT 1',
    assetID,
  )
  return ({ ID, createrID }: MeasurementRow): boolean => {
    const isOwnLastReading = ID === lastReading?.ID && createrID === userID
    return mayCorrectAll || isOwnLastReading
  }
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
  const previousReadings = db.all<MeasurementRow>(
    `SELECT * FROM assetMeasurements WHERE assetID = ? AND (measurementTime, ID) < (?, ?)
     ORDER BY measurementTime DESC, ID DESC LIMIT 5`,
    asset.ID,
    reading.measurementTime,
    reading.ID,
  )
  const texts = textsFor(db, userID)
  const formatNumber = (number: number) => number.toLocaleString(texts.locale)
  return plausibilityWarning(assetRecord(asset), reading, previousReadings.reverse(), texts, formatNumber)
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

/**
 * Stores the answer to a checklist item as a meter reading. A correction of the answer also corrects the reading. If
 * the value is missing, the user has removed the answer, and the reading is deleted. Returns a warning for the user.
 */
export function storeAnsweredReading(db: Database, answer: MeterReading): string | undefined {
  const { assetID, isNamed, isForOneDate, responseID, quorlID, userID, value, time } = answer
  // Find the machine before the previous reading is deleted: a corrected answer stays with the machine that was read.
  const asset = findAsset(db, isNamed ? machineToRead(db, assetID, time, responseID) : assetID)
  const previous = db.get<MeasurementRow>('DELETE FROM assetMeasurements WHERE responseID = ? RETURNING *', responseID)
  if (value === undefined || !Number.isFinite(value)) return undefined

  if (!asset?.counterType || asset.quorlID !== quorlID) {
    // An item that doesn't name a machine refers to the one where the work is done, and not every machine has a meter.
    if (asset && !isNamed) return undefined
    const { t } = textsFor(db, userID)
    return t('This meter no longer exists. The reading is saved only in this checklist.', 'asset')
  }

  const newReading = { assetID: asset.ID, responseID, value, measurementTime: time, createrID: userID }
  // A later correction keeps the time and the author of the reading.
  const isCorrection = isForOneDate && previous
  const reading = isCorrection ? { ...previous, value, editorID: userID, editTime: time } : newReading
  const ID = db.insert('assetMeasurements', reading)
  db.update('assets', asset.ID, { lastChange: unixNow() })
  return warningFor(db, userID, asset, { ...reading, ID })
}

/** Parses the value of a reading, or throws. */
function requireValue(request: FastifyRequest, input: unknown): number {
  const { t } = textsFor(request.server.db, sessionOf(request).userID)
  const number = Number(input)
  if (input === undefined || input === '' || !Number.isFinite(number)) {
    throw new HttpError(400, t('Please enter a number', 'asset'))
  }
  if (number < 0) throw new HttpError(400, t('A meter can’t show less than zero', 'asset'))
  return number
}

const valueSchema = { anyOf: [{ type: 'number' }, stringSchema(30)] }
/** How far the time of a reading may be in the future, in seconds, since the clocks of some devices are ahead. */
const clockToleranceSeconds = 600

function saveReading(request: FastifyRequest<{ Body: MeasurementSaveRequest }>): MeasurementAnswer {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const { assetID, unit, ...data } = request.body.data
  const asset = openAsset(request, assetID, 'edit')
  const { t } = textsFor(db, userID)
  const value = requireValue(request, data.value)
  const measurementTime = Math.round(data.measurementTime)
  if (!asset.counterType || unit !== asset.counterUnit) {
    throw new HttpError(409, t('The meter of this asset has changed in the meantime', 'asset'))
  }
  if (measurementTime > unixNow() + clockToleranceSeconds) {
    throw new HttpError(400, t('This is still in the future', 'asset'))
  }
  const ID = db.transaction(() => {
    db.update('assets', asset.ID, { lastChange: unixNow() })
    return db.insert('assetMeasurements', { assetID: asset.ID, value, measurementTime, createrID: userID })
  })
  return { success: true, warningMessage: warningFor(db, userID, asset, { ID, value, measurementTime }) }
}

/** Corrects or deletes a reading. */
function modifyReading(request: FastifyRequest<{ Body: MeasurementModifyRequest }>): MeasurementAnswer {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const { measurementID, action, data } = request.body
  const reading = db.get<MeasurementRow & { assetID: number }>(
    'SELECT * FROM assetMeasurements WHERE ID = ?',
    Number(measurementID),
  )
  if (!reading) throw new HttpError(404, 'This no longer exists.')
  const asset = openAsset(request, reading.assetID)
  const mayCorrect = correctionCheck(db, userID, asset)
  if (!mayCorrect(reading)) throw new HttpError(403, 'You don’t have permission to do this.')
  if (action === 'delete') {
    db.run('DELETE FROM assetMeasurements WHERE ID = ?', reading.ID)
    return { success: true }
  }
  const value = requireValue(request, data.value)
  db.update('assetMeasurements', reading.ID, { value, editorID: userID, editTime: unixNow() })
  return { success: true, warningMessage: warningFor(db, userID, asset, { ...reading, value }) }
}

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
      const mayEdit = correctionCheck(db, sessionOf(request).userID, asset)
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
          data: objectSchema({
            assetID: idSchema,
            value: valueSchema,
            unit: stringSchema(50),
            measurementTime: timeSchema,
          }),
        }),
      },
    },
    saveReading,
  )

  app.post(
    '/assetManagement/modifyMeasurement',
    {
      schema: {
        body: objectSchema<MeasurementModifyRequest>({
          measurementID: idSchema,
          action: { enum: ['edit', 'delete'] },
          data: objectSchema({}, { measurementType: stringSchema(50), value: valueSchema }),
        }),
      },
    },
    modifyReading,
  )
}
