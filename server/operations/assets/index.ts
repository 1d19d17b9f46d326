import type { FastifyInstance } from 'fastify'
import { measuring } from '../../checklists/measuring.ts'
import { tableRoute } from '../../entries/reports/reportRoutes.ts'
import { assetExport } from './assetTable.ts'
import { assetImport } from './import/index.ts'
import { assetList } from './list.ts'
import { assetMeasurements, findHeir, findMeter, followPoint } from './measurements.ts'
import { readingsOfAll, readingsOfOne } from './readingTables.ts'
import { singleAssets } from './single.ts'
import { assetTags } from './tags.ts'
import { assetTypeEditor } from './typeEditor.ts'
import { assetTypes } from './types.ts'
import { assetWorks } from './works.ts'

/** What a hotel owns and looks after. */
export function assets(app: FastifyInstance) {
  measuring.follow = followPoint
  measuring.heir = findHeir
  measuring.find = findMeter
  assetImport(app)
  assetList(app)
  assetMeasurements(app)
  assetTags(app)
  assetTypes(app)
  assetTypeEditor(app)
  assetWorks(app)
  singleAssets(app)
  tableRoute(app, '/assetManagement/amExport/assets', assetExport)
  tableRoute(app, '/assetManagement/amExport/assetmeasurements', readingsOfAll)
  tableRoute(app, '/assetManagement/amExport/measurements', readingsOfOne)
}
