import type { Database } from '../core/data/database.ts'
import { sameName, type HotelFile } from './hotelFile.ts'

/** A group or a place of the hotel, with all columns that a hotel file can change. */
interface Row {
  ID: number
  name: string
}

/**
 * Returns the current settings, visible groups and places (without floors), to compare them with those after the import
 * of a file.
 */
export const readCurrentRows = (db: Database, quorlID: number) => ({
  settings: db.get<Record<string, string | number | null>>(
    `SELECT name AS hotel, timezone AS "time zone", language, mainColor AS colour, logo,
       (SELECT group_concat(name) FROM calendars WHERE quorlID = quorls.ID AND userID IS NULL AND name != quorls.name)
         AS calendars,
       globals ->> '$.mobilePinExpiration' AS "lock phones after",
       privacyTime AS "privacy policy of", (SELECT path FROM stayLists WHERE quorlID = quorls.ID) AS stays
     FROM quorls WHERE ID = ?`,
    quorlID,
  )!,
  groups: db.all<Row>(
    `SELECT ID, name,
       (SELECT group_concat(module || action) FROM rights WHERE groupID = groups.ID) AS rights,
       (SELECT group_concat(routineID || ' ' || capacity) FROM routineGroups WHERE groupID = groups.ID) AS work
     FROM groups WHERE quorlID = ? AND isPublic != 0`,
    quorlID,
  ),
  places: db.all<Row>(
    `SELECT places.ID, places.name, floors.name AS floor, roomType, isActive,
       (SELECT group_concat(roomTypeID) FROM roomTypeUnits WHERE unitID = workUnits.ID) AS kinds
     FROM treeNodes AS places JOIN treeNodes AS floors ON floors.ID = places.parentID
       LEFT JOIN workUnits ON workUnits.quorlID = places.quorlID AND type = 'location' AND objID = places.ID
     WHERE places.tree = 'locations' AND places.quorlID = ? AND floors.parentID IS NOT NULL`,
    quorlID,
  ),
})

type Rows = ReturnType<typeof readCurrentRows>

const titles = { groups: 'Groups', places: 'Rooms and places' }

function summarizeSettings(before: Rows, after: Rows): string[] {
  const changed = Object.keys(after.settings).filter(name => after.settings[name] !== before.settings[name])
  return changed.length ? [`Above the tables: ${changed.join(', ')} changed`] : []
}

/**
 * Summarizes in a few lines what was added, changed and removed, and what stays although it is no longer in the file.
 */
export function summarizeChanges(file: HotelFile, before: Rows, after: Rows): string[] {
  const lines: string[] = []
  const needsPlaces = file.settings.kind !== 'office'
  if (needsPlaces && !file.places.length) {
    lines.push('It has no rooms and places: these stand below a row with Floor, Number, Kind')
  }
  lines.push(...summarizeSettings(before, after))
  for (const table of ['groups', 'places'] as const) {
    const counts = countChangedRows(before[table], after[table])
    // In a new hotel, the default group doesn't count as removed.
    if (!before.places.length) counts.removed = 0
    const parts = Object.entries(counts).filter(([, count]) => count)
    if (parts.length) lines.push(`${titles[table]}: ${parts.map(([change, count]) => `${count} ${change}`).join(', ')}`)

    const leftovers = findLeftovers(file[table], after[table])
    if (leftovers.length) {
      lines.push(
        `${titles[table]} that the file no longer has, and about which something was written: ${leftovers.join(', ')}`,
      )
    }
  }
  return lines
}

function countChangedRows(before: Row[], after: Row[]) {
  const previousRows = new Map(before.map(row => [row.ID, JSON.stringify(row)]))
  const keptRows = after.filter(({ ID }) => previousRows.has(ID))
  return {
    added: after.length - keptRows.length,
    changed: keptRows.filter(row => previousRows.get(row.ID) !== JSON.stringify(row)).length,
    removed: before.length - keptRows.length,
  }
}

/** Returns the names of rows that stay although they are no longer in the file. A table that it lacks doesn't count. */
function findLeftovers(fileRows: { name: string }[], rows: Row[]): string[] {
  if (!fileRows.length) return []
  const namesInFile = new Set(fileRows.map(({ name }) => sameName(name)))
  return rows.map(({ name }) => name).filter(name => !namesInFile.has(sameName(name)))
}
