import type {
  AssetAnswer,
  AssetConfigurationAnswer,
  AssetSaveAnswer,
  AssetSaveRequest,
} from '../../../api/operations/assets.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/org/access.ts'
import { HttpError } from '../../core/httpError.ts'
import { idSchema, objectSchema } from '../../core/requests/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { editingOf } from '../../entries/editing/editLocks.ts'
import { editVersion, recordChange, recordEdit } from '../../entries/editing/edits.ts'
import { poolsOf } from '../../entries/files/attachments.ts'
import { applyUploads } from '../../entries/files/applyUploads.ts'
import { deleteEntryData } from '../../entries/readers.ts'
import { fieldValues } from '../../tasks/customFieldValues.ts'
import { deleteWork, resolveWorkNotifications } from '../works/assignWork.ts'
import { invalidatePlanningRules } from '../works/days.ts'
import { assetRef } from './assetKind.ts'
import { configurationIn, isOutOfUse, statusOfReplaced } from './configuration.ts'
import { assetRights, openAsset, requireAssetRight } from './rights.ts'
import { assetRecord, findAsset, type AssetRow } from './rows.ts'
import { addAsset, changeAsset, assetSchema } from './saving.ts'
import { dataTypeOf, findType } from './typeFields.ts'

/** Moves the maintenance of a replaced machine to the new one. Past works stay with the old one. */
function transferMaintenance(db: Database, old: AssetRow, newID: number, name: string) {
  const unit = db.get<{ ID: number }>("SELECT ID FROM workUnits WHERE type = 'asset' AND objID = ?", old.ID)
  if (!unit) return
  const unitID = db.insert('workUnits', { quorlID: old.quorlID, type: 'asset', objID: newID, name })
  db.run('UPDATE roomTypeUnits SET unitID = ? WHERE unitID = ?', unitID, unit.ID)
  endMaintenance(db, old)
}

/** Ends the maintenance of a machine. Work in progress can still be finished. */
function endMaintenance(db: Database, { ID }: AssetRow) {
  const unstartedWorks = db.all<{ ID: number }>(
    `SELECT ID FROM works WHERE unitID IN (SELECT ID FROM workUnits WHERE type = 'asset' AND objID = ?)
       AND status IN ('open', 'waiting', 'delay')
       AND NOT EXISTS (SELECT 1 FROM questResponses WHERE kind = 'workGroup' AND entryID = works.ID)
       AND NOT EXISTS (SELECT 1 FROM commentThreads WHERE kind = 'workGroup' AND entryID = works.ID)`,
    ID,
  )
  for (const work of unstartedWorks) deleteWork(db, work.ID)
  db.run("UPDATE workUnits SET isActive = 0 WHERE type = 'asset' AND objID = ?", ID)
}

/** Marks overdue maintenance as not done on the day when it was due. */
function closeOverdue(db: Database, { ID }: AssetRow) {
  const overdueWorks = db.all<{ ID: number }>(
    `UPDATE works SET status = 'inactive', day = planned
     WHERE unitID IN (SELECT ID FROM workUnits WHERE type = 'asset' AND objID = ?)
       AND status IN ('open', 'waiting', 'delay') AND planned < day RETURNING ID`,
    ID,
  )
  for (const work of overdueWorks) resolveWorkNotifications(db, work.ID)
}

/**
 * Resumes the maintenance of a machine. If its last maintenance wasn't done, that is reopened, and moves to today as at
 * the start of a day.
 */
function resumeMaintenance(db: Database, { ID, quorlID }: AssetRow) {
  db.run("UPDATE workUnits SET isActive = 1 WHERE type = 'asset' AND objID = ?", ID)
  db.run(
    `UPDATE works SET status = 'open' WHERE status = 'inactive' AND ID IN (
       SELECT ID FROM (
         SELECT works.ID, max(day) FROM works JOIN roomTypeUnits USING (unitID, roomTypeID)
         WHERE unitID IN (SELECT ID FROM workUnits WHERE type = 'asset' AND objID = ?)
         GROUP BY routineID, roomTypeID))`,
    ID,
  )
  db.run("UPDATE workDays SET hasBegun = 0 WHERE quorlID = ? AND flavour = 'ppm'", quorlID)
}

/** Ends the maintenance of a machine that is no longer in use, and resumes it if the machine is used again. */
function updateMaintenance(db: Database, previous: AssetRow, asset: AssetRow) {
  if (isOutOfUse(previous) === isOutOfUse(asset)) return
  if (isOutOfUse(asset)) {
    closeOverdue(db, asset)
    endMaintenance(db, asset)
  } else {
    resumeMaintenance(db, asset)
  }
  invalidatePlanningRules(db, asset.quorlID)
}

function saveAsset(request: FastifyRequest<{ Body: AssetSaveRequest }>): AssetRow {
  const { assetID, replacedAssetID, quorlID } = request.body
  if (Number(assetID)) return saveChanges(request, openAsset(request, assetID!, 'edit'))

  const replaced = Number(replacedAssetID) ? openAsset(request, replacedAssetID!) : undefined
  const allowedQuorlID = requireAssetRight(request, Number(quorlID), 'write')
  if (replaced && replaced.quorlID !== allowedQuorlID) {
    throw new HttpError(400, 'This asset belongs to another hotel')
  }
  return createAsset(request, allowedQuorlID, replaced)
}

function saveChanges(request: FastifyRequest<{ Body: AssetSaveRequest }>, previous: AssetRow): AssetRow {
  const { server, body } = request
  const { db } = server
  const { userID } = sessionOf(request)
  const { ID } = previous
  return db.transaction(() => {
    recordEdit(request, assetRef(ID))
    changeAsset(db, previous, body)
    applyUploads(db, { ticket: body.ticket, userID }, assetRef(ID))
    const asset = findAsset(db, ID)!
    if (previous.name !== asset.name) {
      db.run("UPDATE workUnits SET name = ? WHERE type = 'asset' AND objID = ?", asset.name, ID)
    }
    updateMaintenance(db, previous, asset)
    return asset
  })
}

/** Creates an asset. If it replaces another one, it takes over the maintenance and the tags of that. */
function createAsset(
  request: FastifyRequest<{ Body: AssetSaveRequest }>,
  quorlID: number,
  replaced: AssetRow | undefined,
): AssetRow {
  const { server, body } = request
  const { db } = server
  const { userID } = sessionOf(request)
  return db.transaction(() => {
    const ID = addAsset(db, { quorlID, userID }, body, replaced?.ID)
    applyUploads(db, { ticket: body.ticket, userID }, assetRef(ID))
    const asset = findAsset(db, ID)!
    if (!replaced) return asset

    recordChange(request, assetRef(replaced.ID))
    db.update('assets', replaced.ID, { status: JSON.stringify([statusOfReplaced]), lastChange: asset.lastChange })
    transferMaintenance(db, replaced, ID, asset.name)
    db.run('INSERT OR IGNORE INTO assetHeirs (assetID, heirID) VALUES (?, ?)', replaced.ID, ID)
    // The new machine takes the place of the old one, so link the old one's tags to it.
    db.run("UPDATE tagObjects SET objID = ? WHERE objType = 'asset' AND objID = ?", ID, replaced.ID)
    invalidatePlanningRules(db, quorlID)
    return asset
  })
}

function deleteAsset(request: FastifyRequest<{ Params: { ID: string } }>): Answer {
  const { db } = request.server
  const asset = openAsset(request, request.params.ID, 'delete')
  db.transaction(() => {
    endMaintenance(db, asset)
    db.run("DELETE FROM tagObjects WHERE objType = 'asset' AND objID = ?", asset.ID)
    // If another machine replaced this one, it also becomes the successor of those that this one had replaced.
    db.run(
      `UPDATE assetHeirs SET heirID = next.heirID FROM assetHeirs AS next
       WHERE next.assetID = ?1 AND assetHeirs.heirID = ?1`,
      asset.ID,
    )
    deleteEntryData(db, assetRef(asset.ID))
    db.run('DELETE FROM assets WHERE ID = ?', asset.ID)
    invalidatePlanningRules(db, asset.quorlID)
  })
  return { success: true }
}

/** Routes for a single asset. */
export function singleAssetRoutes(app: FastifyInstance) {
  const { db } = app

  app.get('/assetManagement/listConfiguration', (request): AssetConfigurationAnswer => ({
    success: true,
    assetConfiguration: configurationIn(textsFor(db, sessionOf(request).userID)),
  }))

  app.post(
    '/assetManagement/detail',
    { schema: { body: objectSchema<{ assetID: Id }>({ assetID: idSchema }) } },
    (request): AssetAnswer => {
      const asset = openAsset(request, request.body.assetID)
      const { assetTypeID, customFieldPoolID } = asset
      const { userID } = sessionOf(request)
      const files = poolsOf(db, assetRef(asset.ID)).get('')
      return {
        success: true,
        assets: {
          ...assetRecord(asset, assetTypeID ? dataTypeOf(db, assetTypeID) : 0),
          customFieldValuesList: customFieldPoolID ? fieldValues(db, customFieldPoolID) : [],
          attachementPool: files?.attachementPool,
          attachements: files?.attachements ?? [],
        },
        currentUserRights: assetRights(db, userID, asset.quorlID),
        ...editingOf(db, assetRef(asset.ID), userID),
      }
    },
  )

  app.post('/assetManagement/save', { schema: { body: assetSchema } }, (request): AssetSaveAnswer => {
    const row = saveAsset(request)
    return {
      success: true,
      asset: assetRecord(row, dataTypeOf(db, findType(db, row.assetTypeID!)!.ID)),
      editVersion: editVersion(db, assetRef(row.ID)),
    }
  })

  app.post('/assetManagement/deleteAsset/:ID', deleteAsset)
}
