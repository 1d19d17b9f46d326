import type { AssetRights } from '../../../api/operations/assets.ts'
import type { Id } from '../../../api/common.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/org/directory.ts'
import { hasRight, isInternalSql, requireRight, type Action } from '../../core/org/rights.ts'
import { productsOf } from '../../core/org/tools.ts'
import { requireQuorl, sessionOf, type RequestContext } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { basicSettingsOf } from '../operationsSettings.ts'
import { findAsset, type AssetRow } from './rows.ts'

/** Whether the user may see the assets of a hotel: all internal users may, if the hotel has this module. */
export const mayReadAssets = (db: Database, userID: number, quorlID: number): boolean =>
  productsOf(db, quorlID).includes('assets') &&
  Boolean(db.get(`SELECT 1 WHERE ${isInternalSql('?2')}`, userID, quorlID))

/** Returns the hotels whose assets the signed-in user may see. */
export const assetQuorls = (db: Database, session: Session): number[] =>
  visibleQuorls(db, session).accessibleIDs.filter(ID => mayReadAssets(db, session.userID, ID))

/** Whether the user may correct readings. The maintenance settings list these users ("u_12") and groups ("g_3"). */
export function mayCorrectReadings(db: Database, userID: number, quorlID: number): boolean {
  const { allowEditMeasurements = [] } = basicSettingsOf(db, quorlID, 'ppm')
  if (allowEditMeasurements.includes(`u_${userID}`)) return true
  const groupIDs = allowEditMeasurements.filter(key => key.startsWith('g_')).map(key => Number(key.slice(2)))
  const membership = db.get(
    'SELECT 1 FROM groupMembers WHERE userID = ? AND groupID IN (SELECT value FROM json_each(?))',
    userID,
    JSON.stringify(groupIDs),
  )
  return membership !== undefined
}

export function assetRights(db: Database, userID: number, quorlID: number): AssetRights {
  const may = (action: Action) => hasRight(db, userID, quorlID, 'asset', action)
  return {
    write: may('write'),
    edit: may('edit'),
    delete: may('delete'),
    editTags: hasRight(db, userID, quorlID, 'tag', 'edit'),
  }
}

/**
 * Returns the asset, or throws if the user lacks this permission. If they may not even read it, the error doesn't
 * reveal whether it exists.
 */
export function openAsset(request: RequestContext, ID: Id, may?: keyof AssetRights): AssetRow {
  const { db } = request.server
  const { userID } = sessionOf(request)
  const asset = findAsset(db, Number(ID))
  if (!asset || !mayReadAssets(db, userID, asset.quorlID)) throw new HttpError(403, 'Read accesss denied')
  requireQuorl(request, asset.quorlID)
  if (may && !assetRights(db, userID, asset.quorlID)[may]) {
    throw new HttpError(403, 'You don’t have permission to do this.')
  }
  return asset
}

/** Returns the hotel's ID, or throws if the user lacks this permission for its assets. */
export function requireAssetRight(request: RequestContext, quorlID: Id, action: Action): number {
  const allowedQuorlID = requireRight(request, quorlID, 'asset', action)
  if (!mayReadAssets(request.server.db, sessionOf(request).userID, allowedQuorlID)) {
    throw new HttpError(403, 'You don’t have permission to do this.')
  }
  return allowedQuorlID
}
