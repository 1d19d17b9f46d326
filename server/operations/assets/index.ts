import type { FastifyInstance } from 'fastify'
import { meterAccess } from '../../checklists/meters.ts'
import { tableRoute } from '../../entries/reports/reportRoutes.ts'
import { assetExport } from './assetTable.ts'
import { assetImport } from './import/index.ts'
import { assetList } from './list.ts'
import { assetMeasurements, findSuccessor, findMeter, storeAnsweredReading } from './measurements.ts'
import { listReadingsExport, assetReadingsExport } from './readingTables.ts'
import { singleAssets } from './single.ts'
import { assetTags } from './tags.ts'
import { assetTypeEditor } from './typeEditor.ts'
import { assetTypes } from './types.ts'
import { assetWorks } from './works.ts'

/** Routes for a hotel's machines and other assets. */
export function assets(app: FastifyInstance) {
  meterAccess.follow = storeAnsweredReading
  meterAccess.heir = findSuccessor
  meterAccess.find = findMeter
  assetImport(app)
  assetList(app)
  assetMeasurements(app)
  assetTags(app)
  assetTypes(app)
  assetTypeEditor(app)
  assetWorks(app)
  singleAssets(app)
  tableRoute(app, '/assetManagement/amExport/assets', assetExport)
  tableRoute(app, '/assetManagement/amExport/assetmeasurements', listReadingsExport)
  tableRoute(app, '/assetManagement/amExport/measurements', assetReadingsExport)
}
