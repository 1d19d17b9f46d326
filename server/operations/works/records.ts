import { hasValue } from '../../../api/common.ts'
import type { ChecklistMeta } from '../../../api/tasks/checklists.ts'
import { formatDay, type Day } from '../../../api/time/days.ts'
import type { WorkFlag, WorkGroup, WorkTask } from '../../../api/operations/works/records.ts'
import type { Condition, Flavour, Reservation, UnitNotes, WorkUnit } from '../../../api/operations/works/rooms.ts'
import { progressOf } from '../../checklists/responses.ts'
import type { Database } from '../../core/data/database.ts'
import { basicSettingsOf } from '../operationsSettings.ts'
import { pmsInterpreter } from './pmsInterpreter.ts'
import { readUnits, type UnitRow, type WorkRow } from './rows.ts'

/** Formats a day as "24.12.2026". */
export const dayText = (day: Day): string => formatDay(day).split('-').reverse().join('.')

const splitWords = <Word extends string>(words: string) => words.split(',').filter(Boolean) as Word[]

/**
 * Returns why a room is cleaned: for an arrival, during a stay, or after a departure. A refresh has none of these
 * reasons, although its checklist is stored under "checkin" or "checkout".
 */
export const conditionsOf = ({ conditions, flags }: Pick<WorkRow, 'conditions' | 'flags'>): Condition[] =>
  splitWords<WorkFlag>(flags).includes('isRefresh') ? [] : splitWords(conditions)

export const unitRecord = (unit: UnitRow): WorkUnit => ({
  ID: unit.ID,
  objID: unit.objID,
  type: unit.type,
  name: unit.name,
  roomType: unit.roomType,
  sectionID: unit.sectionID ?? 0,
  activationStatus: unit.isActive ? 'activated' : 'deactivated',
  housekeepingStatus: unit.housekeepingStatus,
  frontOfficeStatus: unit.frontOfficeStatus,
  roomStatus: roomStatusOf(unit),
})

/** Returns what staff have to know before they enter a room, such as "dnd,occupied". */
function roomStatusOf({ isDnd, frontOfficeStatus, isShared }: UnitRow): string {
  const flags: string[] = []
  if (isDnd) flags.push('dnd')
  if (frontOfficeStatus === 'occupied') flags.push('occupied')
  if (isShared) flags.push('is_shared')
  return flags.join()
}

export interface EntryRow {
  ID: number
  workID: number
  condition: Condition
  settingID: number | null
  checklistID: number | null
}

export interface WorkLabelRow {
  entryID: number
  labelID: number
  checklistID: number | null
  credits: number | null
}

const listOf = (IDs: number[]) => JSON.stringify(IDs)

export const entriesOf = (db: Database, workIDs: number[]) =>
  db.all<EntryRow>(
    'SELECT * FROM workEntries WHERE workID IN (SELECT value FROM json_each(?)) ORDER BY ID',
    listOf(workIDs),
  )

export const labelsOf = (db: Database, entries: Pick<EntryRow, 'ID'>[]) =>
  db.all<WorkLabelRow>(
    `SELECT entryID, labelID, checklistID, credits FROM labelsOfEntries
     WHERE entryID IN (SELECT value FROM json_each(?)) AND choice != 'off'`,
    listOf(entries.map(({ ID }) => ID)),
  )

export interface StayRow {
  ID: number
  unitID: number
  arrival: Day
  departure: Day
  adults: number
  children: number
  babies: number
  traces: string
  guestNotes: string
  fields: string
}

/** Returns the stays that include this day, also as the day of arrival or departure. */
export const staysOn = (db: Database, unitIDs: number[], day: Day) =>
  db.all<StayRow>(
    `SELECT * FROM stays WHERE unitID IN (SELECT value FROM json_each(?1)) AND arrival <= ?2 AND departure >= ?2
     ORDER BY arrival`,
    listOf(unitIDs),
    day,
  )

export const reservationRecord = ({ ID, arrival, departure, adults, children, babies }: StayRow): Reservation => ({
  ID,
  arrival: dayText(arrival),
  departure: dayText(departure),
  adults,
  children,
  babies,
})

/** The guest who arrives for the night. Another one may have the room for some hours before. */
export const findArrivingStay = (stays: StayRow[], day: Day): StayRow | undefined =>
  stays.find(({ arrival, departure }) => arrival === day && departure > day)

/** Returns the guest whom a condition is about. A departure has none, since nobody prepares the room for this guest. */
function findStayFor(condition: Condition, stays: StayRow[], day: Day): StayRow | undefined {
  if (condition === 'checkin') return findArrivingStay(stays, day)
  if (condition === 'stay') return stays.find(({ arrival, departure }) => arrival < day && departure > day)
  return undefined
}

/** Returns the front desk's notes about the guest whom a condition is about. Undefined if there are none. */
export function notesFor(
  condition: Condition,
  day: Day,
  stays: StayRow[],
  readNotes: (stay: StayRow) => UnitNotes,
): UnitNotes | undefined {
  const stay = findStayFor(condition, stays, day)
  if (!stay) return undefined
  const unitNotes = readNotes(stay)
  const { custom, notes } = unitNotes
  const hasNotes = custom.text || custom.guestNotes || notes.length
  return hasNotes ? unitNotes : undefined
}

/** Returns a function that reads the notes about a guest, except those that the hotel's settings hide from its staff. */
export function createNotesReader(db: Database, quorlID: number, flavour: Flavour) {
  const { notesOf } = pmsInterpreter(db, quorlID)
  const { hideTraces, hideGuestNotes } = basicSettingsOf(db, quorlID, flavour)
  return ({ traces, guestNotes, fields }: StayRow): UnitNotes => ({
    custom: {
      text: hasValue(hideTraces) ? undefined : traces || undefined,
      guestNotes: hasValue(hideGuestNotes) ? undefined : guestNotes || undefined,
    },
    notes: notesOf(JSON.parse(fields)),
  })
}

export const noAnswers: Readonly<ChecklistMeta> = { questCount: 0, done: 0, problem: 0, skipped: 0 }

/** Returns the progress of the checklists, by work ID. */
export function checklistMetas(db: Database, entries: EntryRow[], labels: WorkLabelRow[]): Map<number, ChecklistMeta> {
  const metas = new Map<number, ChecklistMeta>()
  function metaOf(workID: number): ChecklistMeta {
    const meta = metas.get(workID) ?? { ...noAnswers }
    metas.set(workID, meta)
    return meta
  }

  // Each label can add another checklist to an entry.
  const workIDs = new Map(entries.map(({ ID, workID }) => [ID, workID]))
  const labelChecklists = labels.map(({ entryID, checklistID }) => ({ workID: workIDs.get(entryID)!, checklistID }))
  const checklists = [...entries, ...labelChecklists].filter(({ checklistID }) => checklistID)
  const questCounts = readQuestCounts(db, new Set(checklists.map(({ checklistID }) => checklistID!)))
  for (const { workID, checklistID } of checklists) {
    metaOf(workID).questCount += questCounts.get(checklistID!) ?? 0
  }

  const entryRefs = entries.map(({ ID, workID }) => ({ ID: workID, dayID: ID }))
  for (const [entryKey, answers] of progressOf(db, 'workGroup', entryRefs)) {
    // The keys are "workID entryID".
    const meta = metaOf(Number(entryKey.split(' ')[0]))
    for (const { state, count } of answers) {
      if (state === 'done' || state === 'problem' || state === 'skipped') meta[state] += count
    }
  }
  return metas
}

/** Returns the number of items in each checklist. */
function readQuestCounts(db: Database, checklistIDs: Set<number>): Map<number, number> {
  const rows = db.all<{ ID: number; questCount: number }>(
    'SELECT ID, questCount FROM checklists WHERE ID IN (SELECT value FROM json_each(?))',
    listOf([...checklistIDs]),
  )
  return new Map(rows.map(({ ID, questCount }) => [ID, questCount]))
}

/** Returns the number of items in all checklists of a work. */
export function checkpointsOf(db: Database, work: WorkRow): number {
  const entries = entriesOf(db, [work.ID])
  const labels = labelsOf(db, entries)
  return checklistMetas(db, entries, labels).get(work.ID)?.questCount ?? 0
}

/** Returns works in the format that the API uses for lists. */
export function workRecords(db: Database, rows: WorkRow[]): WorkGroup[] {
  if (!rows.length) return []
  // All works of a list are from the same module.
  const { flavour } = rows[0]!
  const workIDs = rows.map(({ ID }) => ID)
  const entries = entriesOf(db, workIDs)
  const labels = labelsOf(db, entries)
  const unitRows = readUnits(
    db,
    rows.map(({ unitID }) => unitID),
  )
  const units = new Map(unitRows.map(unit => [unit.ID, unitRecord(unit)]))
  if (flavour === 'ppm') addMachineLocations(db, units)
  const days = new Set(rows.map(({ day }) => day))
  const stays = [...days].flatMap(day => staysOn(db, [...units.keys()], day))
  const tasks = readTasks(db, rows)
  const metas = checklistMetas(db, entries, labels)
  const commentCounts = readCommentCounts(db, workIDs)
  const quorlIDs = new Set(rows.map(({ quorlID }) => quorlID))
  const notesReaders = new Map([...quorlIDs].map(quorlID => [quorlID, createNotesReader(db, quorlID, flavour)]))

  const entriesByWork = Map.groupBy(entries, ({ workID }) => workID)
  const labelsByEntry = Map.groupBy(labels, ({ entryID }) => entryID)
  const staysByUnit = Map.groupBy(stays, ({ unitID }) => unitID)
  return rows.map(row => {
    const unitStays = staysByUnit.get(row.unitID) ?? []
    const readNotes = notesReaders.get(row.quorlID)!
    const works: WorkGroup['works'] = {}
    for (const { ID, condition } of entriesByWork.get(row.ID) ?? []) {
      const entryLabels = labelsByEntry.get(ID) ?? []
      works[condition] = {
        condition,
        workLabels: entryLabels.map(({ labelID, credits }) => ({ labelID, credits })),
        fromUnitStatus: notesFor(condition, row.day, unitStays, readNotes),
      }
    }
    return {
      ...baseRecord(row, units.get(row.unitID)!),
      checklistMeta: metas.get(row.ID) ?? noAnswers,
      commentCount: commentCounts.get(row.ID) ?? 0,
      tasks: row.flavour === 'ppm' ? [tasks.get(row.roomTypeID)!] : undefined,
      works,
    }
  })
}

function readCommentCounts(db: Database, workIDs: number[]): Map<number, number> {
  const rows = db.all<{ ID: number; count: number }>(
    `SELECT entryID AS ID, count(*) AS count FROM commentThreads JOIN comments ON threadID = commentThreads.ID
     WHERE kind = 'workGroup' AND entryID IN (SELECT value FROM json_each(?)) GROUP BY entryID`,
    listOf(workIDs),
  )
  return new Map(rows.map(({ ID, count }) => [ID, count]))
}

/** Adds the locations of the machines to their work units. */
export function addMachineLocations(db: Database, units: Map<number, WorkUnit>) {
  const rows = db.all<{ unitID: number; locationID: number }>(
    `SELECT workUnits.ID AS unitID, locationID FROM workUnits JOIN assets ON assets.ID = objID
     WHERE type = 'asset' AND locationID IS NOT NULL AND workUnits.ID IN (SELECT value FROM json_each(?))`,
    listOf([...units.keys()]),
  )
  for (const { unitID, locationID } of rows) units.get(unitID)!.locationID = locationID
}

/** Returns the day on which maintenance was due, if it is overdue. */
export const dueSince = ({ planned, day }: Pick<WorkRow, 'planned' | 'day'>): string | undefined =>
  planned !== null && planned < day ? dayText(planned) : undefined

/** Returns the fields that a work has in lists as well as in its details. */
export function baseRecord(row: WorkRow, workUnit: WorkUnit) {
  const isUninspected =
    row.routineType === 'housekeeping' && !row.isFollowed && workUnit.housekeepingStatus !== 'inspected'
  return {
    ID: row.ID,
    quorlID: row.quorlID,
    userID: row.userID ?? 0,
    routineID: row.routineID,
    routineType: row.routineType,
    workStatus: row.status,
    date: dayText(row.day),
    dueSince: dueSince(row),
    flags: splitWords<WorkFlag>(row.flags),
    conditions: conditionsOf(row),
    unitID: row.unitID,
    workUnit,
    previousWorkID: row.previousID ?? 0,
    isUninspected: isUninspected ? (true as const) : undefined,
    credits: row.credits,
    eta: row.eta ?? undefined,
    etd: row.etd ?? undefined,
    priority: row.priority ?? undefined,
    since: row.since ?? undefined,
  }
}

/** Returns the maintenance tasks of these works, by ID. */
export function readTasks(db: Database, rows: WorkRow[]): Map<number, WorkTask> {
  const taskIDs = new Set(rows.map(({ roomTypeID }) => roomTypeID))
  const tasks = db.all<Pick<WorkTask, 'name' | 'taskFor'> & { ID: number }>(
    'SELECT ID, name, taskFor FROM roomTypes WHERE ID IN (SELECT value FROM json_each(?))',
    listOf([...taskIDs]),
  )
  return new Map(tasks.map(task => [task.ID, { ...task, superSettingGroupID: task.ID }]))
}
