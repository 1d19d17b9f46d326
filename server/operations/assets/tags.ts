import type { SmartTag, SmartTagsAnswer } from '../../../api/operations/assets.ts'
import type { TagPicturesRequest } from '../../../api/operations/assetExport.ts'
import type { ZipAnswer } from '../../../api/entries/attachments.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Content, TableCell } from 'pdfmake/interfaces.js'
import { inBatches } from '../../core/concurrency/renderInWorker.ts'
import { requireQuorl, sessionOf, type RequestContext } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { storeArchive } from '../../entries/files/archives.ts'
import { reportContext, type PdfContent, type ReportContext } from '../../entries/reports/report.ts'
import { sendPdf } from '../../entries/reports/reportRoutes.ts'
import { allPathNames } from '../../tasks/categories.ts'
import { addTag, bindTag } from '../tags/store.ts'
import { mayReadAssets, openAsset } from './rights.ts'

/** Maximum number of tags that can be printed at once. */
const maxTags = 200
/** Pattern for the tags to print. "12.1,15.1" means one label each for the tags 12 and 15. */
const tagList = `^[0-9]{1,15}\\.1(,[0-9]{1,15}\\.1){0,${maxTags - 1}}$`
const labelsPerRow = 3
const emptyCell: TableCell = { text: '', border: [false, false, false, false] }

/**
 * Loads tags of assets to print: their URL, and the text next to the QR code. Only tags with the app's own codes can be
 * printed.
 */
function printedTags(request: RequestContext, quorl: Id, tagIDs: number[], baseUrl: string) {
  const { db } = request.server
  const quorlID = requireQuorl(request, quorl)
  if (!mayReadAssets(db, sessionOf(request).userID, quorlID)) throw new HttpError(403, 'Read accesss denied')
  const tags = db.all<{ code: string; name: string; locationID: number | null }>(
    `SELECT code, assets.name, locationID FROM smartTags
     JOIN tagObjects ON tagID = smartTags.ID AND objType = 'asset'
     JOIN assets ON assets.ID = objID AND assets.quorlID = smartTags.quorlID
     WHERE smartTags.quorlID = ? AND typeName = 'brisq' AND smartTags.ID IN (SELECT value FROM json_each(?))
     GROUP BY smartTags.ID ORDER BY smartTags.ID`,
    quorlID,
    JSON.stringify(tagIDs),
  )
  if (tags.length < new Set(tagIDs).size) throw new HttpError(404, 'This tag doesn’t exist')
  return tags.map(tag => ({ ...tag, address: `${baseUrl}/${tag.code}` }))
}

/** Returns a page with the QR codes of tags, to cut out and stick on. */
function labelSheet(reader: ReportContext, quorlID: Id, tagIDs: number[], baseUrl: string): PdfContent {
  const tags = printedTags(reader, quorlID, tagIDs, baseUrl)
  const locationIDs = tags.map(({ locationID }) => locationID).filter(locationID => locationID !== null)
  const locationPaths = allPathNames(reader.server.db, locationIDs)
  const labels = tags.map(({ code, name, locationID, address }): Content => ({
    alignment: 'center',
    margin: [0, 8],
    stack: [
      { qr: address, fit: 110 },
      { text: name, bold: true, margin: [0, 6, 0, 0] },
      { text: locationPaths.get(locationID ?? 0)?.join(' > ') ?? '', style: 'quiet' },
      code,
    ],
  }))

  const rows: Content[] = []
  for (let start = 0; start < labels.length; start += labelsPerRow) {
    const cells: TableCell[] = labels.slice(start, start + labelsPerRow)
    while (cells.length < labelsPerRow) cells.push(emptyCell)
    // Each row is a table of its own, so that no label is split between two pages.
    rows.push({
      unbreakable: true,
      margin: [0, 0, 0, 8],
      table: { widths: cells.map(() => '*'), body: [cells] },
    })
  }
  return { title: reader.texts.t('Smart tags', 'asset'), page: { fontSize: 9 }, parts: inBatches(rows, 20) }
}

/**
 * Returns the beginning of the URL on tags. Without a public URL, it contains the host of this request, the only one
 * that surely leads here: once a tag is printed, its URL can't be changed.
 */
function tagBaseUrl({ server, protocol, host }: FastifyRequest): string {
  const { publicUrl, tagHost } = server.settings
  if (tagHost) return `https://${tagHost}`
  return `${publicUrl ?? `${protocol}://${host}/`}tag`
}

interface TagOfAssetRequest {
  quorlID: Id
  objID: Id
  objType: 'asset'
}

function deleteTag(request: FastifyRequest<{ Body: TagOfAssetRequest; Params: { ID: string } }>): Answer {
  const { db } = request.server
  const { ID: objID, quorlID } = openAsset(request, request.body.objID, 'editTags')
  const tagID = Number(request.params.ID) || 0
  db.transaction(() => {
    db.run("DELETE FROM tagObjects WHERE tagID = ? AND objType = 'asset' AND objID = ?", tagID, objID)
    // Keep a tag that also belongs to something else, such as a room.
    db.run(
      'DELETE FROM smartTags WHERE ID = ?1 AND quorlID = ?2 AND NOT EXISTS (SELECT 1 FROM tagObjects WHERE tagID = ?1)',
      tagID,
      quorlID,
    )
  })
  return { success: true }
}

/** Routes for the tags of assets. */
export function assetTagRoutes(app: FastifyInstance) {
  const { db } = app
  const ofAsset = {
    schema: {
      body: objectSchema<TagOfAssetRequest>({ quorlID: idSchema, objID: idSchema, objType: { enum: ['asset'] } }),
    },
  }

  app.post('/mobileTags/listTagsByObject', ofAsset, (request): SmartTagsAnswer => {
    const asset = openAsset(request, request.body.objID)
    return {
      success: true,
      listTags: db.all<SmartTag>(
        `SELECT smartTags.ID, quorlID, typeName, code FROM tagObjects JOIN smartTags ON smartTags.ID = tagID
         WHERE objType = 'asset' AND objID = ? AND quorlID = ? ORDER BY smartTags.ID`,
        asset.ID,
        asset.quorlID,
      ),
    }
  })

  app.post('/mobileTags/createTagByObject', ofAsset, (request): Answer => {
    const { ID: objID, quorlID } = openAsset(request, request.body.objID, 'editTags')
    db.transaction(() => bindTag(db, addTag(db, quorlID).ID, 'asset', objID))
    return { success: true }
  })

  app.post('/mobileTags/deleteTag/:ID', ofAsset, deleteTag)

  // The list of tags is a wildcard, since it can be longer than a named parameter.
  app.get(
    '/mobileTags/exportPDF/:quorlID/1/1/0/0/*',
    {
      schema: {
        params: objectSchema<{ quorlID: string; '*': string }>({
          quorlID: idSchema,
          '*': { type: 'string', pattern: tagList },
        }),
      },
    },
    (request, reply) => {
      const { quorlID, '*': list } = request.params
      const reader = reportContext(request)
      const tagIDs = list.split(',').map(item => parseInt(item))
      return sendPdf(reply, labelSheet(reader, quorlID, tagIDs, tagBaseUrl(request)), reader, { pdfOption: {} })
    },
  )

  app.post(
    '/mobileTags/exportZIP',
    {
      schema: {
        body: objectSchema<TagPicturesRequest>({
          quorlID: idSchema,
          tagData: { type: 'array', items: idSchema, minItems: 1, maxItems: maxTags },
        }),
      },
    },
    (request): ZipAnswer => {
      const { quorlID, tagData } = request.body
      const tags = printedTags(request, quorlID, tagData.map(Number), tagBaseUrl(request))
      const codes = tags.map(({ name, code, address }) => ({ title: `${name} ${code}`, code: address }))
      return { success: true, requestID: storeArchive(db, sessionOf(request), codes) }
    },
  )
}
