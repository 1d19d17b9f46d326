import type { AssetFieldsAnswer, AssetTypeTrees } from '../../../api/operations/assets.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { readTrees, type TreeNode } from '../../core/org/trees.ts'
import { requireQuorl, sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { assetQuorls, mayReadAssets } from './rights.ts'
import { fieldsOfType, findType } from './typeFields.ts'

/** Returns the asset type, or throws if the user may not see the assets of its hotel. */
function requireType(request: FastifyRequest, ID: unknown): TreeNode {
  const { db } = request.server
  const type = findType(db, ID)
  if (!type || !mayReadAssets(db, sessionOf(request).userID, type.quorlID)) {
    throw new HttpError(404, 'This no longer exists.')
  }
  requireQuorl(request, type.quorlID)
  return type
}

/** Route that returns the types of assets. */
export function assetTypes(app: FastifyInstance) {
  const { db } = app

  app.get('/assetManagement/getTypes', (request, reply) => {
    const quorlIDs = assetQuorls(db, sessionOf(request))
    return app.responseCache.send(request, reply, `assetTypes ${quorlIDs.join()}`, (): AssetTypeTrees => ({
      success: true,
      assetTypes: readTrees(db, 'assetTypes', quorlIDs),
    }))
  })

  app.get<{ Params: { ID: string } }>('/assetTypes/:ID/customFields/', (request): AssetFieldsAnswer => ({
    success: true,
    customFields: fieldsOfType(db, requireType(request, request.params.ID).ID),
  }))
}
