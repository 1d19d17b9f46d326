import {
  assetExportColumns,
  assetExportFields,
  type AssetExportField,
  type AssetExportRequest,
} from '../../../api/operations/assetExport.ts'
import type { AssetListRequest } from '../../../api/operations/assets.ts'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import { createFormatter, type Formatter } from '../../core/org/formatter.ts'
import { publicBaseUrl } from '../../core/requests/address.ts'
import { objectSchema } from '../../core/requests/schemas.ts'
import { tableOf, type Column, type ReportContext, type TableReport } from '../../entries/reports/report.ts'
import { allPathNames } from '../../tasks/categories.ts'
import { optionLabels } from './configuration.ts'
import { featureTexts } from './featureTexts.ts'
import { requestedQuorls, assetFilters, findAssets } from './findAssets.ts'
import { filtersOfAssets } from './reportFilters.ts'
import { assetRecord, type AssetRow } from './rows.ts'

interface Row {
  row: AssetRow
  asset: ReturnType<typeof assetRecord>
  formatter: Formatter
  /** The names from the root of the tree down to this type or location. */
  path(nodeID: number | null): string[]
  label: ReturnType<typeof optionLabels>
  features: string
  link: string
}

const columns: Record<AssetExportField, Omit<Column<Row>, 'label'>> = {
  name: { width: 32, cell: ({ row }) => row.name },
  description: { width: 40, cell: ({ row }) => row.description },
  supplier: { width: 24, cell: ({ row }) => row.supplier },
  assetStatus: { cell: ({ asset, label }) => asset.status.map(key => label('statuses', key)).join(', ') },
  assetType: { width: 20, cell: ({ row, path }) => path(row.assetTypeID).at(-1) ?? '' },
  typePath: { width: 30, cell: ({ row, path }) => path(row.assetTypeID).join(' > ') },
  location: {
    width: 30,
    cell: ({ row, asset, path }) => [path(row.locationID).join(' > '), asset.meta.locExtra].filter(Boolean).join(', '),
  },
  purchaseDate: { width: 12, cell: ({ row }) => ({ day: row.purchaseDate }) },
  purchaseCost: { width: 12, cell: ({ row }) => row.purchaseCost },
  firstUseDate: { width: 12, cell: ({ row }) => ({ day: row.firstUseDate }) },
  warrantyEnd: { width: 12, cell: ({ row }) => ({ day: row.warrantyEnd }) },
  endOfLife: { width: 12, cell: ({ row }) => ({ day: row.endOfLife }) },
  counterType: { cell: ({ row, label }) => label('counterTypes', row.counterType) },
  counterUnit: { width: 10, cell: ({ row }) => row.counterUnit },
  counterValue: { width: 12, cell: ({ row }) => row.counterValue },
  counterFactor: { width: 12, cell: ({ row }) => (row.counterType ? row.counterFactor : null) },
  additionalFeatures: { width: 40, cell: ({ features }) => features },
  addedOn: { width: 18, cell: ({ row, formatter }) => formatter.toLocalDate(row.createTime) },
  addedBy: { width: 24, cell: ({ row, formatter }) => formatter.person(row.createrID) },
  url: { width: 40, cell: ({ link }) => link },
}

/** Maximum number of exported assets, since spreadsheet programs get slow with more rows. */
const maxRows = 50_000
const batchSize = 200

/** Exports the assets of a list. */
export const assetExport: TableReport<AssetExportRequest> = {
  type: 'assetExport',
  caption: ({ t }) => t('Assets Report', 'asset'),
  group: 'engineering',
  rightModule: 'asset',
  parameterSchema: objectSchema(
    { reportFields: { type: 'array', items: { enum: assetExportFields }, minItems: 1, maxItems: 20 } },
    assetFilters,
  ),
  scheduledParameters: request => ({ ...request, reportFields: request.reportFields ?? [...assetExportFields] }),
  coveredPeriod: 'none',
  filters: filtersOfAssets,
  columns: ({ texts }) => ({
    name: 'reportFields',
    options: assetExportColumns(texts).map(({ key, label }) => ({ value: key, label })),
  }),
  quorls: ({ server, session }, request) => requestedQuorls(server.db, session, request),
  table(reader, { reportFields, ...filters }) {
    const selectedColumns = assetExportColumns(reader.texts).filter(({ key }) => reportFields.includes(key))
    return tableOf(
      selectedColumns.map(({ key, label }) => ({ label, ...columns[key] })),
      loadRows(reader, filters),
    )
  },
}

/** Loads the rows of the export in batches. */
async function* loadRows(reader: ReportContext, filters: AssetListRequest): AsyncGenerator<Row[]> {
  const { server, session, texts, timezone } = reader
  const { db } = server
  const assetIDs = findAssets(db, session, filters, maxRows)
  const label = optionLabels(texts)
  for await (const IDs of inBatches(assetIDs, batchSize)) {
    const assets = db.all<AssetRow>(
      `SELECT assets.* FROM json_each(?) AS asked JOIN assets ON assets.ID = asked.value ORDER BY asked.key`,
      JSON.stringify(IDs),
    )
    const formatter = createFormatter(db, { people: assets.map(({ createrID }) => createrID) }, texts, timezone)
    const nodeIDs = assets.flatMap(({ assetTypeID, locationID }) => [assetTypeID ?? 0, locationID ?? 0])
    const paths = allPathNames(db, [...new Set(nodeIDs)])
    const features = featureTexts(db, assets, texts, formatter)
    yield assets.map(row => ({
      row,
      asset: assetRecord(row),
      formatter,
      path: nodeID => paths.get(nodeID ?? 0) ?? [],
      label,
      features: features.get(row.customFieldPoolID ?? 0) ?? '',
      link: `${publicBaseUrl(server)}#!/assets/detail/${row.ID}`,
    }))
  }
}
