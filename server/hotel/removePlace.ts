import type { Database } from '../core/data/database.ts'
import { deleteWork } from '../operations/works/assignWork.ts'
import { isReferenced } from './isReferenced.ts'

/**
 * Deactivates the work unit of a place that is removed. Stores the place's current name, since past work still shows
 * it.
 */
export const deactivateUnit = (db: Database, objID: number) =>
  db.run(
    `UPDATE workUnits SET isActive = 0, name = (SELECT name FROM treeNodes WHERE ID = objID)
     WHERE type = 'location' AND objID = ?`,
    objID,
  )

/** Removes a place. If entries refer to it, it is only deactivated. */
export function removePlace(db: Database, ID: number) {
  const unit = db.get<{ ID: number }>("SELECT ID FROM workUnits WHERE type = 'location' AND objID = ?", ID)
  const isUsed = db.get(
    `SELECT 1 WHERE EXISTS (SELECT 1 FROM treeNodes WHERE parentID = ?1)
       OR EXISTS (SELECT 1 FROM taskVersions WHERE locationID = ?1)
       OR EXISTS (SELECT 1 FROM appointmentVersions WHERE locationID = ?1)
       OR EXISTS (SELECT 1 FROM assets WHERE locationID = ?1)
       OR EXISTS (SELECT 1 FROM quests, json_tree(meta, '$.location') AS part WHERE CAST(part.atom AS INTEGER) = ?1)
       OR EXISTS (SELECT 1 FROM tagObjects WHERE objType = 'roomLocation' AND objID = ?1)
       OR EXISTS (SELECT 1 FROM works WHERE unitID = ?2 AND (isHandedOver
         OR EXISTS (SELECT 1 FROM workChanges WHERE workID = works.ID)
         OR EXISTS (SELECT 1 FROM commentThreads WHERE kind = 'workGroup' AND entryID = works.ID)))`,
    ID,
    unit?.ID ?? 0,
  )
  if (isUsed || (unit && isReferenced(db, 'workUnits', unit.ID, ['works', 'roomTypeUnits']))) {
    deactivateUnit(db, ID)
    return
  }
  if (unit) {
    const works = db.all<{ ID: number }>('SELECT ID FROM works WHERE unitID = ?', unit.ID)
    for (const work of works) deleteWork(db, work.ID)
    db.run('DELETE FROM workUnits WHERE ID = ?', unit.ID)
  }
  db.run('DELETE FROM treeNodes WHERE ID = ?', ID)
}
