import type { FastifyInstance } from 'fastify'
import { measuring } from '../../checklists/measuring.ts'
import { assetExports } from './exports.ts'
import { assetImport } from './import/index.ts'
import { assetList } from './list.ts'
import { assetMeasurements, findMeter, followPoint } from './measurements.ts'
import { singleAssets } from './single.ts'
import { assetTags } from './tags.ts'
import { assetTypeEditor } from './typeEditor.ts'
import { assetTypes } from './types.ts'
import { assetWorks } from './works.ts'

/** What a hotel owns and looks after. */
export function assets(app: FastifyInstance) {
  measuring.follow = followPoint
  measuring.find = findMeter
  assetExports(app)
  assetImport(app)
  assetList(app)
  assetMeasurements(app)
  assetTags(app)
  assetTypes(app)
  assetTypeEditor(app)
  assetWorks(app)
  singleAssets(app)
}
