import type { Database } from '../core/data/database.ts'
import { addNode } from '../core/org/trees.ts'
import { textsOf } from '../core/texts.ts'
import { unixNow } from '../core/time/time.ts'
import { todayIn } from '../operations/works/days.ts'
import type { Routines } from './importGroups.ts'
import { byName, applyNewNames, type Named } from './renamedRows.ts'
import { sameName, type FilePlace } from './hotelFile.ts'
import { isReferenced } from './isReferenced.ts'
import { deactivateUnit, removePlace } from './removePlace.ts'
import { addRoomType, setRoomType, copyEquipment } from './roomTypes.ts'

interface Node extends Named {
  parentID: number
}

/**
 * Finds renamed floors. Floors have no rows of their own: if no room of a floor has its name any more, the floor was
 * renamed to what its rooms say now.
 */
function renamedFloors(places: FilePlace[], floors: Map<string, Node>, rooms: Map<string, Node>) {
  const floorNames = new Map([...floors.values()].map(({ ID, name }) => [ID, name]))
  const newNames: { name: string; formerly: string }[] = []
  const keptNames = new Set<string>()
  for (const { floor, name } of places) {
    const currentFloorID = rooms.get(sameName(name))?.parentID
    const currentFloor = floorNames.get(currentFloorID ?? 0)
    if (currentFloor === undefined) continue
    newNames.push({ name: floor, formerly: currentFloor })
    if (sameName(floor) === sameName(currentFloor)) keptNames.add(sameName(floor))
  }
  return newNames.filter(({ formerly }) => !keptNames.has(sameName(formerly)))
}

/** Returns the ID of the row with this name, which is added if it doesn't exist. */
function findOrAdd(rows: Map<string, Named>, name: string, add: () => number): number {
  const existing = rows.get(sameName(name))
  if (existing) return existing.ID
  const ID = add()
  rows.set(sameName(name), { ID, name })
  return ID
}

/** Creates, updates and removes rooms and other places. New rooms are vacant and dirty. */
export function importPlaces(db: Database, quorlID: number, places: FilePlace[], routines: Routines) {
  if (!places.length) return
  const inTree = "FROM treeNodes WHERE tree = 'locations' AND quorlID = ? AND parentID"
  const root = db.get<Named>(`SELECT ID, name ${inTree} IS NULL`, quorlID)!
  const nodes = db.all<Node>(`SELECT ID, parentID, name ${inTree} IS NOT NULL`, quorlID)
  const isFloor = ({ parentID }: Node) => parentID === root.ID
  const floors = byName(nodes.filter(isFloor))
  const rooms = byName(nodes.filter(node => !isFloor(node)))
  applyNewNames(rooms, places)
  const newFloorNames = renamedFloors(places, floors, rooms)
  applyNewNames(floors, newFloorNames)
  const keptIDs = new Set<number>()
  let isAnyRenamed = false

  /** Adds a floor or room to the tree, or updates it. Returns its ID. */
  function upsertNode(existingNodes: Map<string, Node>, name: string, parentID: number): number {
    const existing = existingNodes.get(sameName(name))
    const node = { name, parentID }
    const ID = existing?.ID ?? addNode(db, { tree: 'locations', quorlID, ...node, createTime: unixNow() })
    if (existing && (existing.name !== name || existing.parentID !== parentID)) {
      // Write only real changes: each one makes the search index all entries of the place again.
      db.update('treeNodes', ID, node)
      isAnyRenamed = true
    }
    existingNodes.set(sameName(name), { ID, ...node })
    keptIDs.add(ID)
    return ID
  }

  const sections = byName(db.all<Named>('SELECT ID, name FROM workSections WHERE quorlID = ?', quorlID))
  applyNewNames(sections, newFloorNames)
  const { language } = db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', quorlID)!
  const commonArea = textsOf(language).t('Common area', 'housekeeping')
  db.run("UPDATE roomTypes SET name = ? WHERE quorlID = ? AND taskFor = 'commonAreas'", commonArea, quorlID)
  const kinds = byName(
    db.all<Named>("SELECT ID, name FROM roomTypes WHERE quorlID = ? AND flavour = 'housekeeping'", quorlID),
  )

  for (const { floor, name, kind, isCommon } of places) {
    const floorID = upsertNode(floors, floor, root.ID)
    const objID = upsertNode(rooms, name, floorID)
    // A place without a kind isn't cleaned.
    if (!kind) {
      deactivateUnit(db, objID)
      continue
    }
    const sectionID = findOrAdd(sections, floor, () => db.insert('workSections', { quorlID, name: floor }))
    db.run('UPDATE workSections SET name = ?1 WHERE ID = ?2 AND name != ?1', floor, sectionID)
    const unitID = upsertUnit(db, { quorlID, objID, name, sectionID, isCommon })
    const kindName = isCommon ? commonArea : kind
    const kindID = findOrAdd(kinds, kindName, () => {
      const ID = addRoomType(db, quorlID, kindName, isCommon, routines)
      if (!isCommon) copyEquipment(db, ID, unitID)
      return ID
    })
    setRoomType(db, unitID, kindID, todayIn(db, quorlID))
  }

  if (isAnyRenamed) updateCheckpoints(db, quorlID)

  const removedNodes = nodes.filter(({ ID }) => !keptIDs.has(ID))
  // A floor can only be removed after its rooms.
  for (const { ID } of removedNodes.filter(node => !isFloor(node))) removePlace(db, ID)
  for (const { ID } of removedNodes.filter(isFloor)) removePlace(db, ID)
  removeUnusedRows(db, quorlID, [...kinds.values()])
}

/** Removes the sections and kinds of rooms that no place belongs to any more. */
function removeUnusedRows(db: Database, quorlID: number, kinds: Named[]) {
  db.run(
    `DELETE FROM workSections WHERE quorlID = ? AND NOT EXISTS (SELECT 1 FROM workUnits WHERE sectionID = workSections.ID)`,
    quorlID,
  )
  for (const { ID } of kinds) {
    if (!isReferenced(db, 'roomTypes', ID, ['settingGroups'])) db.run('DELETE FROM roomTypes WHERE ID = ?', ID)
  }
}

/** Updates the path of the location that checkpoints store as text. */
const updateCheckpoints = (db: Database, quorlID: number) =>
  db.run(
    `UPDATE quests SET meta = json_set(meta, '$.location[0].name', (
       SELECT iif(floors.parentID IS NULL, '', floors.name || ' > ') || places.name
       FROM treeNodes AS places JOIN treeNodes AS floors ON floors.ID = places.parentID
       WHERE places.ID = CAST(meta ->> '$.location[0].ID' AS INTEGER)))
     WHERE CAST(meta ->> '$.location[0].ID' AS INTEGER) IN (
       SELECT ID FROM treeNodes WHERE tree = 'locations' AND quorlID = ? AND parentID IS NOT NULL)`,
    quorlID,
  )

interface Unit {
  quorlID: number
  objID: number
  name: string
  sectionID: number
  isCommon: boolean
}

/** Creates the work unit of a place, or updates and reactivates it. Returns its ID. */
const upsertUnit = (db: Database, { quorlID, objID, name, sectionID, isCommon }: Unit): number =>
  db.get<Named>(
    `INSERT INTO workUnits (quorlID, type, objID, name, roomType, sectionID, housekeepingStatus, frontOfficeStatus)
     VALUES (?, 'location', ?, ?, ?, ?, 'dirty', 'vacant')
     ON CONFLICT DO UPDATE SET name = excluded.name, roomType = excluded.roomType, sectionID = excluded.sectionID,
       isActive = 1
     RETURNING ID`,
    quorlID,
    objID,
    name,
    isCommon ? 'commonArea' : 'room',
    sectionID,
  )!.ID
