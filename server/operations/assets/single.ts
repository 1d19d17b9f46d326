import type {
  AssetAnswer,
  AssetConfigurationAnswer,
  AssetSaveAnswer,
  AssetSaveRequest,
} from '../../../api/operations/assets.ts'
import type { Answer, Id } from '../../../api/common.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { sessionOf } from '../../core/house/access.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record } from '../../core/requests/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { editingOf } from '../../entries/editing/editLocks.ts'
import { editVersion, noteChange, noteEdit } from '../../entries/editing/edits.ts'
import { poolsOf } from '../../entries/files/attachments.ts'
import { takeUploads } from '../../entries/files/takeUploads.ts'
import { forgetEntry } from '../../entries/readers.ts'
import { fieldValues } from '../../tasks/fieldRows.ts'
import { rulesChanged } from '../works/days.ts'
import { placeOfAsset } from './assetKind.ts'
import { configurationIn, isOutOfUse, statusOfReplaced } from './configuration.ts'
import { assetRights, openAsset, requireAssets } from './rights.ts'
import { assetRecord, findAsset, type AssetRow } from './rows.ts'
import { addAsset, changeAsset, saved } from './saving.ts'
import { dataTypeOf, findType } from './typeFields.ts'

/** The rounds go on with the new one. What was done with the old one stays with it. */
function handOnRounds(db: Database, old: AssetRow, newID: number, name: string) {
  const unit = db.get<{ ID: number }>("SELECT ID FROM workUnits WHERE type = 'asset' AND objID = ?", old.ID)
  if (!unit) return
  const unitID = db.insert('workUnits', { quorlID: old.quorlID, type: 'asset', objID: newID, name })
  db.run('UPDATE roomTypeUnits SET unitID = ? WHERE unitID = ?', unitID, unit.ID)
  endRounds(db, old)
}

/** Nothing new is to be done with it. What somebody has begun can be finished. */
function endRounds(db: Database, { ID }: AssetRow) {
  db.run(
    `DELETE FROM works WHERE unitID IN (SELECT ID FROM workUnits WHERE type = 'asset' AND objID = ?)
       AND status IN ('open', 'waiting', 'delay')
       AND NOT EXISTS (SELECT 1 FROM questResponses WHERE kind = 'workGroup' AND entryID = works.ID)
       AND NOT EXISTS (SELECT 1 FROM commentThreads WHERE kind = 'workGroup' AND entryID = works.ID)`,
    ID,
  )
  db.run("UPDATE workUnits SET isActive = 0 WHERE type = 'asset' AND objID = ?", ID)
}

/** What is overdue counts as not done on the day for which it was planned. */
const leaveOverdue = (db: Database, { ID }: AssetRow) =>
  db.run(
    `UPDATE works SET status = 'inactive', day = planned
     WHERE unitID IN (SELECT ID FROM workUnits WHERE type = 'asset' AND objID = ?)
       AND status IN ('open', 'waiting', 'delay') AND planned < day`,
    ID,
  )

/** The last round is still to be done where it wasn't, and moves on to today as if a new day began. */
function takeUpRounds(db: Database, { ID, quorlID }: AssetRow) {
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

/** Whoever has disposed of a machine by mistake has its rounds back. */
function followUse(db: Database, former: AssetRow, asset: AssetRow) {
  if (isOutOfUse(former) === isOutOfUse(asset)) return
  if (isOutOfUse(asset)) {
    leaveOverdue(db, asset)
    endRounds(db, asset)
  } else takeUpRounds(db, asset)
  rulesChanged(db, asset.quorlID)
}

function save(request: FastifyRequest<{ Body: AssetSaveRequest }>): AssetRow {
  const { server, body } = request
  const { db } = server
  const { userID } = sessionOf(request)
  const former = Number(body.assetID) ? openAsset(request, body.assetID!, 'edit') : undefined
  const replaced = !former && Number(body.replacedAssetID) ? openAsset(request, body.replacedAssetID!) : undefined
  const quorlID = former?.quorlID ?? requireAssets(request, Number(body.quorlID), 'write')
  if (replaced && replaced.quorlID !== quorlID) throw new Refusal(400, 'This asset belongs to another hotel')

  return db.transaction(() => {
    if (former) noteEdit(request, placeOfAsset(former.ID))
    const ID = former ? changeAsset(db, former, body) : addAsset(db, { quorlID, userID }, body, replaced?.ID)
    takeUploads(db, { ticket: body.ticket, userID }, placeOfAsset(ID))
    const asset = findAsset(db, ID)!
    if (former && former.name !== asset.name) {
      db.run("UPDATE workUnits SET name = ? WHERE type = 'asset' AND objID = ?", asset.name, ID)
    }
    if (former) followUse(db, former, asset)
    if (replaced) {
      noteChange(request, placeOfAsset(replaced.ID))
      db.update('assets', replaced.ID, { status: JSON.stringify([statusOfReplaced]), lastChange: asset.lastChange })
      handOnRounds(db, replaced, ID, asset.name)
      db.run('INSERT OR IGNORE INTO assetHeirs (assetID, heirID) VALUES (?, ?)', replaced.ID, ID)
      // It hangs where the old one did.
      db.run("UPDATE tagObjects SET objID = ? WHERE objType = 'asset' AND objID = ?", ID, replaced.ID)
      rulesChanged(db, quorlID)
    }
    return asset
  })
}

/** One asset: read, saved and deleted. */
export function singleAssets(app: FastifyInstance) {
  const { db } = app

  app.get('/assetManagement/listConfiguration', (request): AssetConfigurationAnswer => ({
    success: true,
    assetConfiguration: configurationIn(textsFor(db, sessionOf(request).userID)),
  }))

  app.post(
    '/assetManagement/detail',
    { schema: { body: record<{ assetID: Id }>({ assetID: id }) } },
    (request): AssetAnswer => {
      const asset = openAsset(request, request.body.assetID)
      const { userID } = sessionOf(request)
      const files = poolsOf(db, placeOfAsset(asset.ID)).get('')
      return {
        success: true,
        assets: {
          ...assetRecord(asset, asset.assetTypeID ? dataTypeOf(db, asset.assetTypeID) : 0),
          customFieldValuesList: asset.customFieldPoolID ? fieldValues(db, asset.customFieldPoolID) : [],
          ...(files && { attachementPool: files.attachementPool }),
          attachements: files?.attachements ?? [],
        },
        currentUserRights: assetRights(db, userID, asset.quorlID),
        ...editingOf(db, placeOfAsset(asset.ID), userID),
      }
    },
  )

  app.post('/assetManagement/save', { schema: { body: saved } }, (request): AssetSaveAnswer => {
    const row = save(request)
    return {
      success: true,
      asset: assetRecord(row, dataTypeOf(db, findType(db, row.assetTypeID!)!.ID)),
      editVersion: editVersion(db, placeOfAsset(row.ID)),
    }
  })

  app.post<{ Params: { ID: string } }>('/assetManagement/deleteAsset/:ID', (request): Answer => {
    const asset = openAsset(request, request.params.ID, 'delete')
    db.transaction(() => {
      endRounds(db, asset)
      db.run("DELETE FROM tagObjects WHERE objType = 'asset' AND objID = ?", asset.ID)
      db.run(
        `UPDATE assetHeirs SET heirID = next.heirID FROM assetHeirs AS next
         WHERE next.assetID = ?1 AND assetHeirs.heirID = ?1`,
        asset.ID,
      )
      forgetEntry(db, placeOfAsset(asset.ID))
      db.run('DELETE FROM assets WHERE ID = ?', asset.ID)
      rulesChanged(db, asset.quorlID)
    })
    return { success: true }
  })
}
