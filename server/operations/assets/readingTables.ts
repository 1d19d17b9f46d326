import type { ReadingsExportRequest } from '../../../api/operations/assetExport.ts'
import type { Id } from '../../../api/common.ts'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import type { Database } from '../../core/data/database.ts'
import { createFormatter, type Formatter } from '../../core/org/formatter.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema, stringSchema, nullableStringSchema, timeSchema } from '../../core/requests/schemas.ts'
import type { Texts } from '../../core/texts.ts'
import { tableOf, type Column, type ReportContext, type TableReport } from '../../entries/reports/report.ts'
import { allPathNames } from '../../tasks/categories.ts'
import { requirePeriod } from '../requestedDays.ts'
import { optionLabels } from './configuration.ts'
import { requestedQuorls, assetFilters, findAssets } from './findAssets.ts'
import { filtersOfAssets } from './reportFilters.ts'
import { openAsset } from './rights.ts'

interface Row {
  name: string
  locationID: number | null
  counterType: string | null
  counterUnit: string | null
  value: number
  measurementTime: number
  createrID: number
  formatter: Formatter
  place: string
}

const columns = ({ t }: Texts): Column<Row>[] => [
  { label: t('Time', 'asset'), width: 18, cell: row => row.formatter.toLocalDate(row.measurementTime) },
  { label: t('Reading', 'asset'), cell: row => row.value },
  { label: t('Unit', 'asset'), width: 8, cell: row => row.counterUnit },
  { label: t('Meter read by', 'asset'), width: 24, cell: row => row.formatter.person(row.createrID) },
]

/** Loads these readings in batches. */
async function* loadRows({ server, texts, timezone }: ReportContext, readingIDs: number[]): AsyncGenerator<Row[]> {
  const { db } = server
  for await (const batch of inBatches(readingIDs, 200)) {
    const readings = db.all<Omit<Row, 'formatter' | 'place'>>(
      `SELECT name, locationID, counterType, counterUnit, assetMeasurements.value, measurementTime,
         assetMeasurements.createrID
       FROM json_each(?) AS asked JOIN assetMeasurements ON assetMeasurements.ID = asked.value
         JOIN assets ON assets.ID = assetID ORDER BY asked.key`,
      JSON.stringify(batch),
    )
    const formatter = createFormatter(db, { people: readings.map(({ createrID }) => createrID) }, texts, timezone)
    const paths = allPathNames(db, [...new Set(readings.map(({ locationID }) => locationID ?? 0))])
    yield readings.map(reading => {
      const path = paths.get(reading.locationID ?? 0) ?? []
      return { ...reading, formatter, place: path.join(' > ') }
    })
  }
}

const maxReadings = 50_000
const allTime: [number, number] = [0, Number.MAX_SAFE_INTEGER]

/** Returns the IDs of the assets' readings in this period, in the order of the assets. */
async function findReadings(db: Database, { t }: Texts, assetIDs: number[], [start, end]: [number, number]) {
  const readingIDs: number[] = []
  for await (const batch of inBatches(assetIDs, 200)) {
    for (const assetID of batch) {
      // Load the IDs as one JSON text: some meters are read every few minutes, and returning so many rows would block
      // the event loop.
      const { IDs } = db.get<{ IDs: string }>(
        `SELECT json_group_array(ID) AS IDs FROM (
           SELECT ID FROM assetMeasurements WHERE assetID = ? AND measurementTime >= ? AND measurementTime < ?
           ORDER BY measurementTime, ID LIMIT ?)`,
        assetID,
        start,
        end,
        maxReadings + 1 - readingIDs.length,
      )!
      readingIDs.push(...JSON.parse(IDs))
    }
    if (readingIDs.length > maxReadings) {
      throw new HttpError(400, t('There are too many readings for one file. Please choose a shorter period.', 'asset'))
    }
  }
  return readingIDs
}

/** Exports the readings of one asset. */
export const assetReadingsExport: TableReport<{ assetIDs: Id[]; periodStart?: number; periodEnd?: number }> = {
  type: 'measurementsExport',
  caption: ({ t }) => t('Assets Measurement Report', 'asset'),
  group: 'engineering',
  rightModule: 'asset',
  parameterSchema: objectSchema(
    { assetIDs: { type: 'array', items: idSchema, minItems: 1, maxItems: 1 } },
    { periodStart: timeSchema, periodEnd: timeSchema },
  ),
  async table(reader, { assetIDs, periodStart = 0, periodEnd = Number.MAX_SAFE_INTEGER - 1 }) {
    const { server, texts } = reader
    const asset = openAsset(reader, assetIDs[0]!)
    // The reading at `periodEnd` is included.
    const readingIDs = await findReadings(server.db, texts, [asset.ID], [periodStart, periodEnd + 1])
    return tableOf(columns(texts), loadRows(reader, readingIDs))
  },
}

/** Exports the readings of all assets in a list. */
export const listReadingsExport: TableReport<ReadingsExportRequest> = {
  type: 'assetsMeasurementsExport',
  caption: ({ t }) => t('Assets Measurements Report', 'asset'),
  group: 'engineering',
  rightModule: 'asset',
  parameterSchema: objectSchema(
    { duration: stringSchema(40) },
    { ...assetFilters, fromDate: nullableStringSchema(10), toDate: nullableStringSchema(10) },
  ),
  scheduledParameters: (filters, days) => ({ ...filters, ...days, duration: days.fromDate ? 'custom' : 'all' }),
  coveredPeriod: 'any',
  filters: filtersOfAssets,
  quorls: ({ server, session }, filters) => requestedQuorls(server.db, session, filters),
  async table(reader, filters) {
    const { server, session, texts, timezone } = reader
    const { t } = texts
    const period = filters.duration === 'all' ? allTime : requirePeriod(timezone, filters)
    const assetIDs = findAssets(server.db, session, filters)
    const readingIDs = await findReadings(server.db, texts, assetIDs, period)
    const label = optionLabels(texts)
    const assetColumns: Column<Row>[] = [
      { label: t('Asset', 'asset'), width: 32, cell: row => row.name },
      { label: t('Location', 'asset'), width: 30, cell: row => row.place },
      { label: t('Meter type', 'asset'), cell: row => label('counterTypes', row.counterType) },
    ]
    return tableOf([...assetColumns, ...columns(texts)], loadRows(reader, readingIDs))
  },
}
