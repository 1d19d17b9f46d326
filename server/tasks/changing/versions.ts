import type { Database } from '../../core/data/database.ts'
import type { Wish } from './saving.ts'

/** What a form does not say itself. */
export interface VersionExtra {
  createrID: number
  createTime: number
  dataTypeID: number | null
  customFieldPoolID: number | null
  checklistID?: number | null
}

/** Keeps what a form says in this version, or in a new one. Gives its id. */
export function writeVersion(db: Database, wish: Wish, extra: VersionExtra, former?: number): number {
  const row = {
    type: wish.type,
    priority: wish.priority,
    categoryID: wish.categoryID,
    locationID: wish.locationID,
    isPublic: wish.isPublic,
    title: wish.title,
    text: wish.text,
    catExtra: wish.catExtra,
    locExtra: wish.locExtra,
    options: JSON.stringify(wish.options),
    ...extra,
  }
  if (former) db.update('taskVersions', former, row)
  const versionID = former ?? db.insert('taskVersions', row)
  setGroups(db, versionID, wish)
  return versionID
}

function setGroups(db: Database, versionID: number, { options }: Wish) {
  db.run('DELETE FROM taskGroups WHERE versionID = ?', versionID)
  db.run(
    `INSERT OR IGNORE INTO taskGroups (versionID, groupID)
     SELECT ?, groups.ID FROM json_each(?) JOIN groups ON groups.ID = value`,
    versionID,
    JSON.stringify(options.recipients.group ?? []),
  )
}
