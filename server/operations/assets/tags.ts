import type { SmartTag, SmartTagsAnswer } from '../../../api/assets.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance } from 'fastify'
import { randomInt } from 'node:crypto'
import { Refusal } from '../../core/refusal.ts'
import { requireRight } from '../../core/rights.ts'
import { id, record } from '../../core/schemas.ts'
import { unixNow } from '../../core/time.ts'
import { openAsset } from './rights.ts'

/** Without those that look like others: people read codes out and type them. */
const signs = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
export const drawCode = () => Array.from({ length: 10 }, () => signs[randomInt(signs.length)]).join('')

/** The tags that hang at assets. */
export function assetTags(app: FastifyInstance) {
  const { db } = app
  const ofAsset = { schema: { body: record({ quorlID: id, objID: id, objType: { enum: ['asset'] } }) } }
  type OfAsset = { Body: { quorlID: Id; objID: Id; objType: 'asset' } }

  app.post<OfAsset>('/mobileTags/listTagsByObject', ofAsset, (request): SmartTagsAnswer => {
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

  app.post<OfAsset>('/mobileTags/createTagByObject', ofAsset, (request): Answer => {
    const { ID: objID, quorlID } = openAsset(request, request.body.objID, 'editTags')
    db.transaction(() => {
      const tagID = db.insert('smartTags', { quorlID, typeName: 'brisq', code: drawCode(), createTime: unixNow() })
      db.insert('tagObjects', { tagID, objType: 'asset', objID })
    })
    return { success: true }
  })

  app.post<{ Params: { ID: string } }>('/mobileTags/deleteTag/:ID', (request): Answer => {
    const tag = db.get<{ ID: number; quorlID: number | null }>(
      'SELECT ID, quorlID FROM smartTags WHERE ID = ?',
      Number(request.params.ID) || 0,
    )
    if (!tag?.quorlID) throw new Refusal(404, 'There is no such tag')
    requireRight(request, tag.quorlID, 'tag', 'edit')
    db.run('DELETE FROM smartTags WHERE ID = ?', tag.ID)
    return { success: true }
  })
}
