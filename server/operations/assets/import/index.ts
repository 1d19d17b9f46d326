import {
  canImport,
  rowsPerRequest,
  type AssetCheckRequest,
  type AssetImportRequest,
  type AssetImportRow,
  type AssetSampleRequest,
} from '../../../../api/operations/assetImport.ts'
import { assetDates, type AssetSaveRequest } from '../../../../api/operations/assets.ts'
import type { Answer } from '../../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { join } from 'node:path'
import { streamSlices } from '../../../core/concurrency/renderInWorker.ts'
import { createWorker } from '../../../core/concurrency/worker.ts'
import { databaseFile } from '../../../core/data/dataFolder.ts'
import { sessionOf, type RequestContext } from '../../../core/org/access.ts'
import { HttpError } from '../../../core/httpError.ts'
import { idSchema, optionalIdSchema, objectSchema, stringSchema } from '../../../core/requests/schemas.ts'
import { requireSavedSession, sessionFiles } from '../../../entries/files/uploadSessions.ts'
import { filesDir } from '../../../entries/files/storedFile.ts'
import type { TableReport } from '../../../entries/reports/report.ts'
import { tableRoute } from '../../../entries/reports/reportRoutes.ts'
import { parseFieldRow, type CustomFieldRow } from '../../../tasks/customFieldValues.ts'
import { requireAssetRight } from '../rights.ts'
import { addAsset, fieldValue, requireNode } from '../saving.ts'
import { fieldsOfType, findType } from '../typeFields.ts'
import type { ImportTarget } from './checkRows.ts'
import { labelsIn } from './columns.ts'
import { treeNames } from './treeNames.ts'

const checkWorker = createWorker<typeof import('./checkFile.ts')>(new URL('checkFile.ts', import.meta.url))
/** The errors for files that can't be imported, by the result of `checkFile()`. */
const fileErrors: Record<string, () => HttpError> = {
  unreadable: () => new HttpError(400, 'This file can’t be read. Please save it as XLSX or CSV.'),
  tooLong: () =>
    new HttpError(413, 'This file is too long. Please split it up: you can import up to 5000 assets at once.'),
  nameless: () =>
    new HttpError(400, 'The first row of the file must have column headings, and one of them must be “Name”'),
}

const importFields = { quorlID: idSchema, assetTypeOption: { enum: ['multiple-types', 'select-type'] } }
const shortText = stringSchema(250)
const flag = { type: 'boolean' }
const rowSchema = objectSchema(
  {
    name: stringSchema(250, 1),
    description: stringSchema(10_000),
    supplier: shortText,
    purchaseCost: { type: 'number', nullable: true },
    ...Object.fromEntries(assetDates.map(date => [date, stringSchema(10)])),
    assetTypeID: idSchema,
    assetTypeName: stringSchema(10_000),
    locationID: optionalIdSchema,
    unclearLocation: shortText,
    customFieldsValues: { type: 'array', items: fieldValue, maxItems: 200 },
    problems: { type: 'array', maxItems: 0 },
  },
  { duplicateEntryDB: flag, duplicateEntryFile: flag },
)

/**
 * Converts a checked import row to the input of the asset form. Text that matches no location becomes a remark about
 * the location.
 */
const formOf = (row: AssetImportRow): AssetSaveRequest => ({
  basicData: {
    name: row.name,
    description: row.description,
    supplier: row.supplier,
    purchaseCost: row.purchaseCost,
    locationID: row.locationID,
    ...Object.fromEntries(assetDates.map(date => [date, row[date]])),
  },
  status: ['inUse'],
  assetTypeID: row.assetTypeID,
  customFieldsValues: row.customFieldsValues,
  meta: row.unclearLocation ? { locExtra: row.unclearLocation } : {},
})

/**
 * Throws if the user may not import assets. Returns the type of all rows, if one was selected, and the custom fields
 * that may have columns.
 */
function requireImportTarget(
  request: RequestContext,
  { quorlID, assetTypeOption, assetTypeID }: AssetSampleRequest,
): ImportTarget {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const allowedQuorlID = requireAssetRight(request, quorlID, 'write')
  if (assetTypeOption === 'select-type') {
    const typeID = requireNode(db, 'assetTypes', allowedQuorlID, assetTypeID)
    if (typeID === null) throw new HttpError(400, 'Please choose a type')
    return { quorlID: allowedQuorlID, userID, type: findType(db, typeID), fields: fieldsOfType(db, typeID) }
  }
  const fieldRows = db.all<CustomFieldRow>(
    "SELECT ID, name, fieldType, isRequired, meta FROM customFields WHERE quorlID = ? AND module = 'asset' ORDER BY ID",
    allowedQuorlID,
  )
  return { quorlID: allowedQuorlID, userID, fields: fieldRows.map(parseFieldRow) }
}

/** A sample file for the import of assets, with all columns and an example row. */
const importSample: TableReport<AssetSampleRequest> = {
  type: 'assetSampleExport',
  caption: ({ t }) => t('Assets import sample file', 'asset'),
  group: 'engineering',
  rightModule: 'asset',
  parameterSchema: objectSchema(importFields, { assetTypeID: optionalIdSchema }),
  table(reader, sampleRequest) {
    const { server, texts } = reader
    const { quorlID, type, fields } = requireImportTarget(reader, sampleRequest)
    const { name, assetType, ...otherLabels } = labelsIn(texts)
    const firstPathIn = (tree: 'assetTypes' | 'locations') => treeNames(server.db, tree, quorlID).all[0]?.path ?? ''
    const heads = [name]
    const example = [texts.t('Example', 'asset')]
    // The type needs no column if all assets have the same one.
    if (!type) {
      heads.push(assetType)
      example.push(firstPathIn('assetTypes'))
    }
    heads.push(...Object.values(otherLabels), ...fields.map(field => field.name))
    // The location is the first of the other columns.
    example.push(firstPathIn('locations'))
    return { columnHeads: heads.map(label => ({ label, width: 20 })), rows: [[example]] }
  },
}

/**
 * Routes for importing assets from a table. The first request only checks the table. The assets are saved after the
 * user has seen the result.
 */
export function assetImport(app: FastifyInstance) {
  const { db, settings } = app

  tableRoute(app, '/assetManagement/load/sample', importSample)

  app.post(
    '/assetManagement/import/assets',
    {
      schema: {
        body: objectSchema<AssetCheckRequest>(
          { ...importFields, ticket: stringSchema(200, 1) },
          { assetTypeID: optionalIdSchema },
        ),
      },
    },
    async (request, reply) => {
      const target = requireImportTarget(request, request.body)
      const uploadSession = requireSavedSession(db, request.body.ticket, target.userID)
      const uploadedFiles = sessionFiles(db, uploadSession)
      const lastUpload = uploadedFiles.findLast(({ file, ticket }) => file && ticket === uploadSession.ticket)
      if (!lastUpload) throw new HttpError(400, 'You did not select any file. Please select any file to continue!')
      const path = join(filesDir(settings.dataDir), lastUpload.file!)
      const answer = await checkWorker.checkFile(path, databaseFile(settings.dataDir), target)
      if (typeof answer === 'string') throw fileErrors[answer]!()
      return reply.type('application/json').send(streamSlices(answer))
    },
  )

  app.post(
    '/assetManagement/save/assets',
    {
      bodyLimit: 10_000_000,
      schema: {
        body: objectSchema<AssetImportRequest>({
          quorlID: idSchema,
          assetsData: { type: 'array', items: rowSchema, minItems: 1, maxItems: rowsPerRequest },
        }),
      },
    },
    (request): Answer => {
      const { assetsData } = request.body
      const quorlID = requireAssetRight(request, request.body.quorlID, 'write')
      const { userID } = sessionOf(request)
      if (!assetsData.every(canImport)) throw new HttpError(400, 'Please choose a type')
      db.transaction(() => {
        for (const row of assetsData) addAsset(db, { quorlID, userID }, formOf(row))
      })
      return { success: true }
    },
  )
}
