import type { ChecklistMeta } from '../../../api/tasks/checklists.ts'
import { formatDay, type Day } from '../../../api/time/days.ts'
import type { WorkFlag, WorkGroup, WorkLabel, WorkTask } from '../../../api/operations/works/records.ts'
import type { Condition, Reservation, UnitNotes, WorkUnit } from '../../../api/operations/works/rooms.ts'
import { progressOf } from '../../checklists/responses.ts'
import { omitNulls, type Database } from '../../core/data/database.ts'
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
  roomStatus: [
    ...(unit.isDnd ? ['dnd'] : []),
    ...(unit.frontOfficeStatus === 'occupied' ? ['occupied'] : []),
    ...(unit.isShared ? ['is_shared'] : []),
  ].join(),
})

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

/** The front desk's notes about the guest that a condition refers to. */
export function notesFor(condition: Condition, day: Day, stays: StayRow[], notesOf: (stay: StayRow) => string[]) {
  const stay =
    condition === 'checkin'
      ? findArrivingStay(stays, day)
      : condition === 'stay'
        ? stays.find(({ arrival, departure }) => arrival < day && departure > day)
        : undefined
  if (!stay) return undefined
  const { traces, guestNotes } = stay
  const notes: UnitNotes = {
    custom: { ...(traces && { text: traces }), ...(guestNotes && { guestNotes }) },
    notes: notesOf(stay),
  }
  return traces || guestNotes || notes.notes.length ? notes : undefined
}

export const createNotesReader = (db: Database, quorlID: number) => {
  const { notesOf } = pmsInterpreter(db, quorlID)
  return (stay: StayRow) => notesOf(JSON.parse(stay.fields))
}

/** The progress of the checklists, by work ID. */
export function checklistMetas(db: Database, entries: EntryRow[], labels: WorkLabelRow[]): Map<number, ChecklistMeta> {
  const workOf = new Map(entries.map(({ ID, workID }) => [ID, workID]))
  const lists = [
    ...entries.map(({ workID, checklistID }) => ({ workID, checklistID })),
    ...labels.map(({ entryID, checklistID }) => ({ workID: workOf.get(entryID)!, checklistID })),
  ].filter(({ checklistID }) => checklistID)
  const counts = new Map(
    db
      .all<{ ID: number; questCount: number }>(
        'SELECT ID, questCount FROM checklists WHERE ID IN (SELECT value FROM json_each(?))',
        JSON.stringify([...new Set(lists.map(({ checklistID }) => checklistID))]),
      )
      .map(({ ID, questCount }) => [ID, questCount]),
  )
  const metas = new Map<number, ChecklistMeta>()
  const metaOf = (workID: number) => {
    let meta = metas.get(workID)
    if (!meta) metas.set(workID, (meta = { questCount: 0, done: 0, problem: 0, skipped: 0 }))
    return meta
  }
  for (const { workID, checklistID } of lists) metaOf(workID).questCount += counts.get(checklistID!) ?? 0
  const entryRefs = entries.map(({ ID, workID }) => ({ ID: workID, dayID: ID }))
  for (const [workKey, answers] of progressOf(db, 'workGroup', entryRefs)) {
    const meta = metaOf(Number(workKey.split(' ')[0]))
    for (const { state, count } of answers) {
      if (state === 'done' || state === 'problem' || state === 'skipped') meta[state] += count
    }
  }
  return metas
}

/** Returns the number of items in all checklists of a work. */
export function checkpointsOf(db: Database, work: WorkRow): number {
  const entries = entriesOf(db, [work.ID])
  const labels = labelsOf(db, entries)
  return checklistMetas(db, entries, labels).get(work.ID)?.questCount ?? 0
}

const noAnswers: ChecklistMeta = { questCount: 0, done: 0, problem: 0, skipped: 0 }

/** Returns works in the format that the API uses for lists. */
export function workRecords(db: Database, rows: WorkRow[]): WorkGroup[] {
  const [first] = rows
  if (!first) return []
  const IDs = rows.map(({ ID }) => ID)
  const entries = entriesOf(db, IDs)
  const labels = labelsOf(db, entries)
  const units = new Map(
    readUnits(
      db,
      rows.map(({ unitID }) => unitID),
    ).map(unit => [unit.ID, unitRecord(unit)]),
  )
  if (first.flavour === 'ppm') addMachineLocations(db, units)
  const days = [...new Set(rows.map(({ day }) => day))]
  const stays = Map.groupBy(
    days.flatMap(day => staysOn(db, [...units.keys()], day)),
    ({ unitID }) => unitID,
  )
  const tasks = readTasks(db, rows)
  const metas = checklistMetas(db, entries, labels)
  const comments = new Map(
    db
      .all<{ ID: number; count: number }>(
        `SELECT entryID AS ID, count(*) AS count FROM commentThreads JOIN comments ON threadID = commentThreads.ID
         WHERE kind = 'workGroup' AND entryID IN (SELECT value FROM json_each(?)) GROUP BY entryID`,
        listOf(IDs),
      )
      .map(({ ID, count }) => [ID, count]),
  )
  const notes = new Map([...new Set(rows.map(({ quorlID }) => quorlID))].map(ID => [ID, createNotesReader(db, ID)]))
  const entriesByWork = Map.groupBy(entries, ({ workID }) => workID)
  const labelsByEntry = Map.groupBy(labels, ({ entryID }) => entryID)

  return rows.map(row => {
    const workEntries = entriesByWork.get(row.ID) ?? []
    const roomStays = stays.get(row.unitID) ?? []
    return {
      ...baseRecord(row, units.get(row.unitID)!),
      checklistMeta: metas.get(row.ID) ?? noAnswers,
      commentCount: comments.get(row.ID) ?? 0,
      ...(row.flavour === 'ppm' && { tasks: [tasks.get(row.roomTypeID)!] }),
      works: Object.fromEntries(
        workEntries.map(({ ID, condition }) => {
          const fromUnitStatus = notesFor(condition, row.day, roomStays, notes.get(row.quorlID)!)
          const workLabels = (labelsByEntry.get(ID) ?? []).map(({ labelID, credits }): WorkLabel => ({
            labelID,
            credits,
          }))
          return [condition, { condition, workLabels, ...(fromUnitStatus && { fromUnitStatus }) }]
        }),
      ),
    }
  })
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

/** The day on which overdue maintenance was due. */
export const dueSince = ({ planned, day }: Pick<WorkRow, 'planned' | 'day'>) =>
  planned !== null && planned < day ? { dueSince: dayText(planned) } : {}

/** The fields that a work has in lists as well as in its details. */
export const baseRecord = (row: WorkRow, workUnit: WorkUnit) => ({
  ID: row.ID,
  quorlID: row.quorlID,
  userID: row.userID ?? 0,
  routineID: row.routineID,
  routineType: row.routineType,
  workStatus: row.status,
  date: dayText(row.day),
  ...dueSince(row),
  flags: splitWords<WorkFlag>(row.flags),
  conditions: conditionsOf(row),
  unitID: row.unitID,
  workUnit,
  previousWorkID: row.previousID ?? 0,
  ...(row.routineType === 'housekeeping' &&
    !row.isFollowed &&
    workUnit.housekeepingStatus !== 'inspected' && { isUninspected: true as const }),
  credits: row.credits,
  ...omitNulls({
    eta: row.eta as number | undefined,
    etd: row.etd as number | undefined,
    priority: row.priority as number | undefined,
    since: row.since as number | undefined,
  }),
})

/** Returns the maintenance tasks of these works, by ID. */
export const readTasks = (db: Database, rows: WorkRow[]) =>
  new Map(
    db
      .all<Pick<WorkTask, 'name' | 'taskFor'> & { ID: number }>(
        'SELECT ID, name, taskFor FROM roomTypes WHERE ID IN (SELECT value FROM json_each(?))',
        JSON.stringify([...new Set(rows.map(({ roomTypeID }) => roomTypeID))]),
      )
      .map((task): [number, WorkTask] => [task.ID, { ...task, superSettingGroupID: task.ID }]),
  )
