import type { AssetListAnswer, AssetListRequest } from '../../../api/operations/assets.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../../core/house/access.ts'
import { record } from '../../core/requests/schemas.ts'
import { askedAssets, assetFilters } from './findAssets.ts'
import { assetRecord, type AssetRow } from './rows.ts'

const pageSize = 50
/** Pickers want all of a quorl. Where there are more, they find the others by words. */
const most = 1000

/** The assets of all quorls that somebody works in. */
export function assetList(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body?: AssetListRequest }>(
    '/assetManagement/assets',
    { schema: { body: { ...record({}, assetFilters), nullable: true } } },
    (request): AssetListAnswer => {
      const asked = request.body ?? {}
      const { condition, values, order } = askedAssets(db, sessionOf(request), asked)
      const size = Number(asked.quorlID ?? 0) ? most : pageSize
      const first = Number(asked.first ?? 0)
      // Only what is shown is read whole.
      const rows = db.find<AssetRow>(
        `SELECT * FROM assets WHERE ID IN (
           SELECT ID FROM assets WHERE ${condition}
           ORDER BY ${order} LIMIT :size OFFSET :first)
         ORDER BY ${order}`,
        { ...values, size: size + 1, first },
      )
      const showMore = rows.length > size
      return {
        success: true,
        assets: rows.slice(0, size).map(row => assetRecord(row)),
        showMore,
        ...(showMore && { next: first + size }),
      }
    },
  )
}
