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
export const summarizeChanges = (file: HotelFile, before: Rows, after: Rows): string[] => [
  ...(file.places.length || file.settings.kind === 'office'
    ? []
    : ['It has no rooms and places: these stand below a row with Floor, Number, Kind']),
  ...summarizeSettings(before, after),
  ...(['groups', 'places'] as const).flatMap(table => {
    const previousRows = new Map(before[table].map(row => [row.ID, JSON.stringify(row)]))
    const added = after[table].filter(({ ID }) => !previousRows.has(ID)).length
    const changed = after[table].filter(
      row => previousRows.has(row.ID) && previousRows.get(row.ID) !== JSON.stringify(row),
    ).length
    // In a new hotel, the default group doesn't count as removed.
    const removed = before.places.length ? before[table].length + added - after[table].length : 0
    const counts = { added, changed, removed }
    const totals = Object.entries(counts).flatMap(([what, count]) => (count ? `${count} ${what}` : []))
    const names = new Set(file[table].map(({ name }) => sameName(name)))
    const leftovers = after[table].filter(({ name }) => names.size && !names.has(sameName(name)))
    return [
      ...(totals.length ? [`${titles[table]}: ${totals.join(', ')}`] : []),
      ...(leftovers.length
        ? [
            `${titles[table]} that the file no longer has, and about which something was written: ${leftovers.map(({ name }) => name).join(', ')}`,
          ]
        : []),
    ]
  }),
]
