import type { Database } from '../../core/database.ts'
import { refreshDays } from './days.ts'
import type { Wish } from './saving.ts'

const columns = `type, createrID, createTime, priority, categoryID, locationID, isPublic, title, text, catExtra, locExtra,
  dataTypeID, customFieldPoolID, options`

/** What a form does not say itself. */
export interface VersionExtra {
  createrID: number
  createTime: number
  dataTypeID: number | null
  customFieldPoolID: number | null
}

const valuesOf = (wish: Wish, extra: VersionExtra) => [
  wish.type,
  extra.createrID,
  extra.createTime,
  wish.priority,
  wish.categoryID,
  wish.locationID,
  wish.isPublic,
  wish.title,
  wish.text,
  wish.catExtra,
  wish.locExtra,
  extra.dataTypeID,
  extra.customFieldPoolID,
  JSON.stringify(wish.options),
]

export function addVersion(db: Database, wish: Wish, extra: VersionExtra): number {
  const { lastInsertRowid } = db.run(
    `INSERT INTO taskVersions (${columns}) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    ...valuesOf(wish, extra),
  )
  setGroups(db, Number(lastInsertRowid), wish)
  return Number(lastInsertRowid)
}

export function changeVersion(db: Database, versionID: number, wish: Wish, extra: VersionExtra) {
  db.run(
    `UPDATE taskVersions SET (${columns}) = (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?) WHERE ID = ?`,
    ...valuesOf(wish, extra),
    versionID,
  )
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
