import type { Database } from '../core/data/database.ts'
import { addNode } from '../core/house/trees.ts'
import { textsOf } from '../core/texts.ts'
import { unixNow } from '../core/time/time.ts'
import { todayIn } from '../operations/works/days.ts'
import type { Routines } from './arrangeGroups.ts'
import { byName, takeNewNames, type Named } from './byName.ts'
import { sameName, type FilePlace } from './hotelFile.ts'
import { isNamed } from './isNamed.ts'
import { closeUnit, removePlace } from './removePlace.ts'
import { addKind, giveKind, takeOver } from './roomKinds.ts'

interface Node extends Named {
  parentID: number
}

/** A floor has no row of its own: when none of its rooms bears its name any more, it is called as theirs say now. */
function renamedFloors(places: FilePlace[], floors: Map<string, Node>, others: Map<string, Node>) {
  const names = new Map([...floors.values()].map(({ ID, name }) => [ID, name]))
  const rows = places.flatMap(({ floor, name }) => {
    const formerly = names.get(others.get(sameName(name))?.parentID ?? 0)
    return formerly === undefined ? [] : { name: floor, formerly }
  })
  const kept = new Set(rows.flatMap(row => (sameName(row.name) === sameName(row.formerly) ? sameName(row.name) : [])))
  return rows.filter(({ formerly }) => !kept.has(sameName(formerly)))
}

/** Rooms and all other places, by floor. A new room is vacant and dirty. */
export function arrangePlaces(db: Database, quorlID: number, places: FilePlace[], routines: Routines) {
  if (!places.length) return
  const inTree = "FROM treeNodes WHERE tree = 'locations' AND quorlID = ? AND parentID"
  const root = db.get<Named>(`SELECT ID, name ${inTree} IS NULL`, quorlID)!
  const nodes = db.all<Node>(`SELECT ID, parentID, name ${inTree} IS NOT NULL`, quorlID)
  const [floors, others] = [true, false].map(isFloor =>
    byName(nodes.filter(({ parentID }) => (parentID === root.ID) === isFloor)),
  ) as [Map<string, Node>, Map<string, Node>]
  takeNewNames(others, places)
  const renamed = renamedFloors(places, floors, others)
  takeNewNames(floors, renamed)
  const kept = new Set<number>()
  let isCalledOtherwise = false

  function place(known: Map<string, Node>, name: string, parentID: number): number {
    const former = known.get(sameName(name))
    const node = { name, parentID }
    const ID = former?.ID ?? addNode(db, { tree: 'locations', quorlID, ...node, createTime: unixNow() })
    if (former && (former.name !== name || former.parentID !== parentID)) {
      // The search reads all entries of a place again when this is written.
      db.update('treeNodes', ID, node)
      isCalledOtherwise = true
    }
    known.set(sameName(name), { ID, ...node })
    kept.add(ID)
    return ID
  }

  const sections = byName(db.all<Named>('SELECT ID, name FROM workSections WHERE quorlID = ?', quorlID))
  takeNewNames(sections, renamed)
  const commonArea = textsOf(
    db.get<{ language: string }>('SELECT language FROM quorls WHERE ID = ?', quorlID)!.language,
  ).t('Common area', 'housekeeping')
  db.run("UPDATE roomTypes SET name = ? WHERE quorlID = ? AND taskFor = 'commonAreas'", commonArea, quorlID)
  const kinds = byName(
    db.all<Named>("SELECT ID, name FROM roomTypes WHERE quorlID = ? AND flavour = 'housekeeping'", quorlID),
  )
  /** Adds what isn't there yet. */
  function find(known: Map<string, Named>, name: string, add: () => number): number {
    if (!known.has(sameName(name))) known.set(sameName(name), { ID: add(), name })
    return known.get(sameName(name))!.ID
  }

  for (const { floor, name, kind, isCommon } of places) {
    const objID = place(others, name, place(floors, floor, root.ID))
    if (!kind) {
      closeUnit(db, objID)
      continue
    }
    const sectionID = find(sections, floor, () => db.insert('workSections', { quorlID, name: floor }))
    db.run('UPDATE workSections SET name = ?1 WHERE ID = ?2 AND name != ?1', floor, sectionID)
    const unitID = openUnit(db, { quorlID, objID, name, sectionID, isCommon })
    const kindName = isCommon ? commonArea : kind
    const kindID = find(kinds, kindName, () => {
      const ID = addKind(db, quorlID, kindName, isCommon, routines)
      if (!isCommon) takeOver(db, ID, unitID)
      return ID
    })
    giveKind(db, unitID, kindID, todayIn(db, quorlID))
  }

  if (isCalledOtherwise) renameCheckpoints(db, quorlID)

  const gone = nodes.filter(({ ID }) => !kept.has(ID))
  // What lies on a floor goes before it.
  for (const { ID } of gone.toSorted((a, b) => Number(a.parentID === root.ID) - Number(b.parentID === root.ID))) {
    removePlace(db, ID)
  }
  db.run(
    `DELETE FROM workSections WHERE quorlID = ? AND NOT EXISTS (SELECT 1 FROM workUnits WHERE sectionID = workSections.ID)`,
    quorlID,
  )
  for (const { ID } of kinds.values()) {
    if (!isNamed(db, 'roomTypes', ID, ['settingGroups'])) db.run('DELETE FROM roomTypes WHERE ID = ?', ID)
  }
}

/** They hold the way to their place in words. */
const renameCheckpoints = (db: Database, quorlID: number) =>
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

/** Somebody looks after this place from now on, or still does. */
const openUnit = (db: Database, { quorlID, objID, name, sectionID, isCommon }: Unit): number =>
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
