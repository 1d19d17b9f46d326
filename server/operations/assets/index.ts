import type { FastifyInstance } from 'fastify'
import { meterAccess } from '../../checklists/meters.ts'
import { tableRoute } from '../../entries/reports/reportRoutes.ts'
import { assetExport } from './assetTable.ts'
import { assetImport } from './import/index.ts'
import { assetListRoutes } from './list.ts'
import { measurementRoutes, findSuccessor, findMeter, storeAnsweredReading } from './measurements.ts'
import { listReadingsExport, assetReadingsExport } from './readingTables.ts'
import { singleAssetRoutes } from './singleAssetRoutes.ts'
import { assetTagRoutes } from './tags.ts'
import { assetTypeEditRoutes } from './typeEditor.ts'
import { assetTypes } from './types.ts'
import { assetWorkRoutes } from './works.ts'

/** Routes for a hotel's machines and other assets. */
export function assets(app: FastifyInstance) {
  meterAccess.storeAnsweredReading = storeAnsweredReading
  meterAccess.findSuccessor = findSuccessor
  meterAccess.findMeter = findMeter
  assetImport(app)
  assetListRoutes(app)
  measurementRoutes(app)
  assetTagRoutes(app)
  assetTypes(app)
  assetTypeEditRoutes(app)
  assetWorkRoutes(app)
  singleAssetRoutes(app)
  tableRoute(app, '/assetManagement/amExport/assets', assetExport)
  tableRoute(app, '/assetManagement/amExport/assetmeasurements', listReadingsExport)
  tableRoute(app, '/assetManagement/amExport/measurements', assetReadingsExport)
}
