import type { AssetListAnswer, AssetListRequest } from '../../../api/operations/assets.ts'
import type { FastifyInstance } from 'fastify'
import { sessionOf } from '../../core/org/access.ts'
import { objectSchema } from '../../core/requests/schemas.ts'
import { assetQuery, assetFilters } from './findAssets.ts'
import { assetRecord, type AssetRow } from './rows.ts'

const pageSize = 50
/** Maximum number of assets that a selection field loads. If a hotel has more, users search for the others. */
const maxPickerAssets = 1000

/** Route that lists the assets of all hotels in which the user works. */
export function assetListRoutes(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body?: AssetListRequest }>(
    '/assetManagement/assets',
    { schema: { body: { ...objectSchema({}, assetFilters), nullable: true } } },
    (request): AssetListAnswer => {
      const filters = request.body ?? {}
      const { condition, values, order } = assetQuery(db, sessionOf(request), filters)
      const size = Number(filters.quorlID ?? 0) ? maxPickerAssets : pageSize
      const first = Number(filters.first ?? 0)
      // Load complete rows only for this page, and one more to know whether another page follows.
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
        next: showMore ? first + size : undefined,
      }
    },
  )
}
