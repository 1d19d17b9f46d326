import type { Database } from '../core/data/database.ts'
import { sameName, type HotelFile } from './hotelFile.ts'

/** A group or a place, with all that the file says of it. */
interface Row {
  ID: number
  name: string
}

/** What the file says above its tables, and the groups and places that people see, without the floors. */
export const rowsNow = (db: Database, quorlID: number) => ({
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

type Rows = ReturnType<typeof rowsNow>

const titles = { groups: 'Groups', places: 'Rooms and places' }

function settingsNews(before: Rows, after: Rows): string[] {
  const changed = Object.keys(after.settings).filter(name => after.settings[name] !== before.settings[name])
  return changed.length ? [`Above the tables: ${changed.join(', ')} changed`] : []
}

/** Each in a line: what was added, changed and removed, and what stays though the file no longer has it. */
export const newsOf = (file: HotelFile, before: Rows, after: Rows): string[] => [
  ...(file.places.length || file.settings.kind === 'office'
    ? []
    : ['It has no rooms and places: these stand below a row with Floor, Number, Kind']),
  ...settingsNews(before, after),
  ...(['groups', 'places'] as const).flatMap(table => {
    const former = new Map(before[table].map(row => [row.ID, JSON.stringify(row)]))
    const added = after[table].filter(({ ID }) => !former.has(ID)).length
    const changed = after[table].filter(row => former.has(row.ID) && former.get(row.ID) !== JSON.stringify(row)).length
    // The group that a new hotel begins with is nobody's yet.
    const removed = before.places.length ? before[table].length + added - after[table].length : 0
    const counts = { added, changed, removed }
    const told = Object.entries(counts).flatMap(([what, count]) => (count ? `${count} ${what}` : []))
    const names = new Set(file[table].map(({ name }) => sameName(name)))
    const left = after[table].filter(({ name }) => names.size && !names.has(sameName(name)))
    return [
      ...(told.length ? [`${titles[table]}: ${told.join(', ')}`] : []),
      ...(left.length
        ? [
            `${titles[table]} that the file no longer has, and about which something was written: ${left.map(({ name }) => name).join(', ')}`,
          ]
        : []),
    ]
  }),
]
