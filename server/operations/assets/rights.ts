import type { AssetRights } from '../../../api/operations/assets.ts'
import type { Id } from '../../../api/common.ts'
import type { Session } from '../../core/accounts/sessions.ts'
import type { Database } from '../../core/data/database.ts'
import { visibleQuorls } from '../../core/house/directory.ts'
import { hasRight, isOfHouse, requireRight, type Action } from '../../core/house/rights.ts'
import { productsOf } from '../../core/house/tools.ts'
import { requireQuorl, sessionOf, type Asker } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { basicSettingsOf } from '../module.ts'
import { findAsset, type AssetRow } from './rows.ts'

/** Everybody of the house may look up its machines. */
export const mayReadAssets = (db: Database, userID: number, quorlID: number): boolean =>
  productsOf(db, quorlID).includes('assets') && Boolean(db.get(`SELECT 1 WHERE ${isOfHouse('?2')}`, userID, quorlID))

/** The quorls whose assets this session may see. */
export const assetQuorls = (db: Database, session: Session): number[] =>
  visibleQuorls(db, session).open.filter(ID => mayReadAssets(db, session.userID, ID))

/** The settings of maintenance name the people ("u_12") and groups ("g_3") who may. */
export function mayCorrectReadings(db: Database, userID: number, quorlID: number): boolean {
  const { allowEditMeasurements = [] } = basicSettingsOf(db, quorlID, 'ppm')
  const groups = allowEditMeasurements.flatMap(key => (key.startsWith('g_') ? [Number(key.slice(2))] : []))
  return (
    allowEditMeasurements.includes(`u_${userID}`) ||
    Boolean(
      db.get(
        'SELECT 1 FROM groupMembers WHERE userID = ? AND groupID IN (SELECT value FROM json_each(?))',
        userID,
        JSON.stringify(groups),
      ),
    )
  )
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

/** The asset, if this person may do this with it. Whoever may not even read it isn't told whether it exists. */
export function openAsset(asker: Asker, ID: Id, may?: keyof AssetRights): AssetRow {
  const { db } = asker.server
  const { userID } = sessionOf(asker)
  const asset = findAsset(db, Number(ID))
  if (!asset || !mayReadAssets(db, userID, asset.quorlID)) throw new Refusal(403, 'Read accesss denied')
  requireQuorl(asker, asset.quorlID)
  if (may && !assetRights(db, userID, asset.quorlID)[may]) {
    throw new Refusal(403, 'You are not allowed to do this.')
  }
  return asset
}

/** The quorl, if this person may add assets to it. */
export function requireAssets(asker: Asker, quorlID: Id, action: Action): number {
  const place = requireRight(asker, quorlID, 'asset', action)
  if (!mayReadAssets(asker.server.db, sessionOf(asker).userID, place)) {
    throw new Refusal(403, 'You are not allowed to do this.')
  }
  return place
}
