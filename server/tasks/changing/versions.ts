import type { Database } from '../../core/database.ts'
import { refreshDays } from './days.ts'
import type { Wish } from './saving.ts'

/** What a form does not say itself. */
export interface VersionExtra {
  createrID: number
  createTime: number
  dataTypeID: number | null
  customFieldPoolID: number | null
}

const rowOf = (wish: Wish, { createrID, createTime, dataTypeID, customFieldPoolID }: VersionExtra) => ({
  type: wish.type,
  createrID,
  createTime,
  priority: wish.priority,
  categoryID: wish.categoryID,
  locationID: wish.locationID,
  isPublic: wish.isPublic,
  title: wish.title,
  text: wish.text,
  catExtra: wish.catExtra,
  locExtra: wish.locExtra,
  dataTypeID,
  customFieldPoolID,
  options: JSON.stringify(wish.options),
})

export function addVersion(db: Database, wish: Wish, extra: VersionExtra): number {
  const versionID = db.insert('taskVersions', rowOf(wish, extra))
  setGroups(db, versionID, wish)
  return versionID
}

export function changeVersion(db: Database, versionID: number, wish: Wish, extra: VersionExtra) {
  db.update('taskVersions', versionID, rowOf(wish, extra))
  setGroups(db, versionID, wish)
  refreshDays(db, versionID)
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
