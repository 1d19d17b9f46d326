import type { ReadingsExportRequest } from '../../../api/operations/assetExport.ts'
import type { Id } from '../../../api/common.ts'
import { inPieces } from '../../core/aside/aside.ts'
import type { Database } from '../../core/data/database.ts'
import { namesOf, type Names } from '../../core/house/names.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record, text, textOrNull, time } from '../../core/requests/schemas.ts'
import type { Texts } from '../../core/texts.ts'
import { tableOf, type Column, type Reader, type TableReport } from '../../entries/reports/report.ts'
import { allPathNames } from '../../tasks/categories.ts'
import { requirePeriod } from '../askedDays.ts'
import { choiceTexts } from './configuration.ts'
import { askedQuorls, assetFilters, findAssets } from './findAssets.ts'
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
  names: Names
  place: string
}

const columns = ({ t }: Texts): Column<Row>[] => [
  { label: t('Time', 'asset'), width: 18, cell: row => row.names.clock(row.measurementTime) },
  { label: t('Reading', 'asset'), cell: row => row.value },
  { label: t('Unit', 'asset'), width: 8, cell: row => row.counterUnit },
  { label: t('Meter read by', 'asset'), width: 24, cell: row => row.names.person(row.createrID) },
]

async function* rowsOf({ server: { db }, texts, timezone }: Reader, IDs: number[]) {
  for await (const piece of inPieces(IDs, 200)) {
    const readings = db.all<Omit<Row, 'names' | 'place'>>(
      `SELECT name, locationID, counterType, counterUnit, assetMeasurements.value, measurementTime,
         assetMeasurements.createrID
       FROM json_each(?) AS asked JOIN assetMeasurements ON assetMeasurements.ID = asked.value
         JOIN assets ON assets.ID = assetID ORDER BY asked.key`,
      JSON.stringify(piece),
    )
    const names = namesOf(db, { people: readings.map(({ createrID }) => createrID) }, texts, timezone)
    const paths = allPathNames(db, [...new Set(readings.map(({ locationID }) => locationID ?? 0))])
    yield readings.map((one): Row => ({ ...one, names, place: paths.get(one.locationID ?? 0)?.join(' > ') ?? '' }))
  }
}

const mostRows = 50_000
const always: [number, number] = [0, Number.MAX_SAFE_INTEGER]

/** The readings of some assets within a time, in the order of the assets. */
async function findReadings(db: Database, { t }: Texts, assetIDs: number[], [start, end]: [number, number]) {
  const found: number[] = []
  for await (const piece of inPieces(assetIDs, 200)) {
    for (const assetID of piece) {
      // In one text, since some are read every few minutes, and so many rows would hold up the others.
      const { IDs } = db.get<{ IDs: string }>(
        `SELECT json_group_array(ID) AS IDs FROM (
           SELECT ID FROM assetMeasurements WHERE assetID = ? AND measurementTime >= ? AND measurementTime < ?
           ORDER BY measurementTime, ID LIMIT ?)`,
        assetID,
        start,
        end,
        mostRows + 1 - found.length,
      )!
      found.push(...JSON.parse(IDs))
    }
    if (found.length > mostRows) {
      throw new Refusal(400, t('There are too many readings for one file. Please choose a shorter period.', 'asset'))
    }
  }
  return found
}

/** What one asset's counter showed. */
export const readingsOfOne: TableReport<{ assetIDs: Id[]; periodStart?: number; periodEnd?: number }> = {
  type: 'measurementsExport',
  caption: ({ t }) => t('Assets Measurement Report', 'asset'),
  group: 'engineering',
  accessedType: 'asset',
  asked: record(
    { assetIDs: { type: 'array', items: id, minItems: 1, maxItems: 1 } },
    { periodStart: time, periodEnd: time },
  ),
  async table(reader, { assetIDs: [asked], periodStart = 0, periodEnd = Number.MAX_SAFE_INTEGER - 1 }) {
    const { server, texts } = reader
    const { ID } = openAsset(reader, asked!)
    const found = await findReadings(server.db, texts, [ID], [periodStart, periodEnd + 1])
    return tableOf(columns(texts), rowsOf(reader, found))
  },
}

/** What the counters of a list showed. */
export const readingsOfAll: TableReport<ReadingsExportRequest> = {
  type: 'assetsMeasurementsExport',
  caption: ({ t }) => t('Assets Measurements Report', 'asset'),
  group: 'engineering',
  accessedType: 'asset',
  asked: record({ duration: text(40) }, { ...assetFilters, fromDate: textOrNull(10), toDate: textOrNull(10) }),
  onDays: (asked, days) => ({ ...asked, ...days, duration: days.fromDate ? 'custom' : 'all' }),
  covers: 'any',
  filters: filtersOfAssets,
  quorls: ({ server, session }, asked) => askedQuorls(server.db, session, asked),
  async table(reader, asked) {
    const { server, session, texts, timezone } = reader
    const { t } = texts
    const time = asked.duration === 'all' ? always : requirePeriod(timezone, asked)
    const found = await findReadings(server.db, texts, findAssets(server.db, session, asked), time)
    const label = choiceTexts(texts)
    const ofAsset: Column<Row>[] = [
      { label: t('Asset', 'asset'), width: 32, cell: row => row.name },
      { label: t('Location', 'asset'), width: 30, cell: row => row.place },
      { label: t('Type of meter', 'asset'), cell: row => label('counterTypes', row.counterType) },
    ]
    return tableOf([...ofAsset, ...columns(texts)], rowsOf(reader, found))
  },
}
