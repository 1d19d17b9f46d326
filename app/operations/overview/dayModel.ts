import { lang } from '@/i18n/lang.ts'
import { hasValue, type Id } from '@api/common.ts'
import { groupBy } from '@api/groupBy.ts'
import type { DayStatusChange, WorkGroup, WorkTask, WorkTimeEntry } from '@api/operations/works/records.ts'
import { closedReason } from '@api/roomStates.ts'
import type { Flavour, WorkSection, WorkUnit } from '@api/operations/works/rooms.ts'
import type { BasicSettings, SettingGroup } from '@api/operations/works/settings.ts'
import { isFinished, isActionable } from '@api/operations/works/steps.ts'
import { foldWords, removeRoomWord } from '@api/texts/words.ts'
import {
  countStates,
  needsWork,
  stateOfUnit,
  stateOfWork,
  type HousekeepingStatusCounts,
  type RoomState,
} from './states/statusCounts.ts'

/** The data of a day, loaded by six requests. */
export interface DayAnswers {
  workSections: WorkSection[]
  workList: WorkGroup[]
  workUnits: WorkUnit[]
  settingGroups: SettingGroup[]
  workStatusChanges: DayStatusChange[]
  /** Working times and breaks by user ID. */
  workTimes: Record<string, WorkTimeEntry[]>
}

export interface DayContext {
  flavour: Flavour
  /** Routines that are shown together. */
  routineIDs: Id[]
  inspects: boolean
  /** Whether work is assigned in advance. */
  assignsAhead: boolean
  showUnassigned: boolean
  /**
   * Days from today. The current status of the rooms doesn't apply to past days, or to days that aren't planned yet.
   */
  ahead: number
  settings: Pick<BasicSettings, 'preAssignment' | 'defaultTaskRecipients' | 'enableCommonAreas'>
  nameOf(unit: WorkUnit): string
}

/** A room with its work, or an asset with one maintenance task. */
export interface OverviewRoomRow {
  key: string
  unitID: Id
  workName: string
  workUnit: WorkUnit
  housekeepingWork?: WorkGroup
  inspectionWork?: WorkGroup
  /** The work that determines the room's state: cleaning if there is any, then inspection, then other work. */
  frontendWork?: WorkGroup
  state: RoomState
  /** Number of open repair orders. */
  openRepairs?: number
}

export interface OverviewUserEntry {
  userID: Id
  rooms: OverviewRoomRow[]
  remaining: number
  /** The work that the user is doing now. */
  current?: WorkGroup
}

export interface RoomGroup {
  key: string
  name: string
  rooms: OverviewRoomRow[]
  remaining: number
}

export interface TaskGroup extends RoomGroup {
  taskFor: WorkTask['taskFor']
}

/** Users who get the same kinds of maintenance, with their assigned and unassigned work. */
export interface RecipientsSection {
  /** IDs with the prefix "u_" or "g_", separated by ";". Empty if work isn't grouped by recipients. */
  key: string
  users: OverviewUserEntry[]
  unassignedWork: OverviewRoomRow[]
}

export interface OverviewDay {
  rooms: OverviewRoomRow[]
  sections: RoomGroup[]
  tasks: TaskGroup[]
  stats: HousekeepingStatusCounts
  remaining: number
  people: RecipientsSection[]
}

const byName = (a: { workName: string }, b: { workName: string }) => lang.compare(a.workName, b.workName)
const countLeft = (rooms: OverviewRoomRow[]) => rooms.filter(({ state }) => needsWork(state)).length

/** Builds the overview of a day: rooms, users and counts. The timeline comes from `timelineOf`. */
export function buildDay(
  answers: Pick<DayAnswers, 'workSections' | 'workList' | 'workUnits'>,
  context: DayContext,
): OverviewDay {
  const shownRoutines = new Set(context.routineIDs.map(String))
  const works = answers.workList.filter(({ routineID }) => shownRoutines.has(String(routineID)))
  const rowBuilder = createRowBuilder(answers.workUnits, context)

  const isMaintenance = context.flavour === 'ppm'
  const rows = isMaintenance ? works.map(rowBuilder.rowOfWork) : roomRows(works, answers.workUnits, rowBuilder, context)
  const rooms = rows.sort(byName)
  return {
    rooms,
    sections: groupBySection(rooms, answers.workSections),
    tasks: isMaintenance ? groupByTask(rooms) : [],
    stats: countStates(rooms),
    remaining: countLeft(rooms),
    people: groupByRecipients(works, rowBuilder, context),
  }
}

type RowBuilder = ReturnType<typeof createRowBuilder>

function createRowBuilder(workUnits: WorkUnit[], context: DayContext) {
  const unitsByID = new Map(workUnits.map(unit => [String(unit.ID), unit]))
  /** The name of a room is needed once for each list that contains it, and takes time to look up. */
  const names = new Map<Id, string>()

  function nameOf(unit: WorkUnit): string {
    const knownName = names.get(unit.ID)
    if (knownName !== undefined) return knownName
    const name = context.nameOf(unit)
    names.set(unit.ID, name)
    return name
  }

  /** Returns a row without work. Its state is determined later. */
  const rowOfUnit = (workUnit: WorkUnit, key: string): OverviewRoomRow => ({
    key,
    openRepairs: unitsByID.get(String(workUnit.ID))?.openRepairs,
    unitID: workUnit.ID,
    workName: nameOf(workUnit),
    workUnit,
    state: 'dirty',
  })

  const rowOfWork = (work: WorkGroup): OverviewRoomRow => ({
    ...rowOfUnit(work.workUnit, String(work.ID)),
    frontendWork: work,
    state: stateOfWork(work, context),
  })
  return { rowOfUnit, rowOfWork }
}

/** Returns one row for each room, with its cleaning, its inspection and other work. */
function roomRows(
  works: WorkGroup[],
  workUnits: WorkUnit[],
  { rowOfUnit }: RowBuilder,
  context: DayContext,
): OverviewRoomRow[] {
  const rows = new Map<string, OverviewRoomRow>()
  for (const work of works) {
    const key = String(work.unitID)
    const row = rows.get(key) ?? rowOfUnit(work.workUnit, key)
    rows.set(key, row)
    if (work.routineType === 'housekeeping') row.housekeepingWork = work
    else if (work.routineType === 'inspection') row.inspectionWork = work
    else row.frontendWork = work
  }
  if (showsRoomsWithoutWork(works, context)) {
    for (const unit of workUnits) {
      const key = String(unit.ID)
      if (!rows.has(key) && isShownWithoutWork(unit, context)) rows.set(key, rowOfUnit(unit, key))
    }
  }
  for (const row of rows.values()) {
    row.frontendWork = row.housekeepingWork ?? row.inspectionWork ?? row.frontendWork
    row.state = stateOfRoom(row, context)
  }
  return [...rows.values()]
}

/**
 * Whether to list rooms without work. Their current status says nothing about the day if it isn't planned yet and has
 * no work at all, or if all work belongs to other routines than cleaning and inspection, such as an evening service.
 */
function showsRoomsWithoutWork(works: WorkGroup[], { ahead }: DayContext): boolean {
  if (!works.length) return ahead === 0
  return works.some(({ routineType }) => routineType === 'housekeeping' || routineType === 'inspection')
}

function isShownWithoutWork(unit: WorkUnit, { ahead, settings }: DayContext): boolean {
  if (unit.type === 'asset' || unit.activationStatus === 'deactivated') return false
  if (unit.roomType === 'commonArea' && !hasValue(settings.enableCommonAreas)) return false
  // On past days, show only those that are closed now: most of them were closed then, too.
  const isPast = ahead < 0
  return !isPast || Boolean(closedReason(unit))
}

/**
 * Returns the state of a room. The first rule that applies determines it:
 *
 * 1. Today and on future days, a room that is closed now is "out of order" or "out of service", whatever work it has.
 * 2. On past days, inactive work means that the room was closed then. If it is still closed, the current reason is
 *    shown, otherwise "out of service".
 * 3. Work decides: the cleaning, if there is none the inspection, and without both any other work.
 * 4. Without work, it is the current status of the room, such as "clean".
 */
function stateOfRoom({ frontendWork: work, workUnit }: OverviewRoomRow, context: DayContext): RoomState {
  const isPast = context.ahead < 0
  const isClosedNow = Boolean(closedReason(workUnit))
  if (!work || (isClosedNow && !isPast)) return stateOfUnit(workUnit, context)
  if (work.workStatus !== 'inactive') return stateOfWork(work, context)
  return isPast && !isClosedNow ? 'outOfService' : stateOfUnit(workUnit, context)
}

/** Groups rooms by section, in the order of the sections. Rooms without one come last. */
function groupBySection(rooms: OverviewRoomRow[], workSections: WorkSection[]): RoomGroup[] {
  const roomsBySection = groupBy(rooms, ({ workUnit }) => String(workUnit.sectionID || ''))
  const groups: RoomGroup[] = []
  for (const { ID, name } of [...workSections, { ID: '', name: '' }]) {
    const key = String(ID)
    const sectionRooms = roomsBySection.get(key)
    if (sectionRooms) groups.push({ key, name, rooms: sectionRooms, remaining: countLeft(sectionRooms) })
  }
  return groups
}

const taskOrder: WorkTask['taskFor'][] = ['guestRooms', 'commonAreas', 'assets']

/** Groups maintenance by task. Work with several tasks is in several groups. */
function groupByTask(rows: OverviewRoomRow[]): TaskGroup[] {
  const groups = new Map<string, TaskGroup>()
  for (const row of rows) {
    for (const { ID, name, taskFor } of row.frontendWork!.tasks ?? []) {
      const key = String(ID)
      const group = groups.get(key) ?? { key, name, taskFor, rooms: [], remaining: 0 }
      groups.set(key, group)
      group.rooms.push(row)
      if (needsWork(row.state)) group.remaining++
    }
  }
  return [...groups.values()].sort((a, b) => taskOrder.indexOf(a.taskFor) - taskOrder.indexOf(b.taskFor))
}

/**
 * Lists the work of each user, and the unassigned work. If maintenance is offered to certain users and groups, each
 * such audience has its own section, with the default one first.
 */
function groupByRecipients(works: WorkGroup[], rowBuilder: RowBuilder, context: DayContext): RecipientsSection[] {
  const { flavour, settings } = context
  const isGrouped = flavour === 'ppm' && hasValue(settings.preAssignment)
  const defaultKey = [...(settings.defaultTaskRecipients ?? [])].sort().join(';')
  const worksByRecipients = groupBy(works, work => (isGrouped ? recipientsKey(work, defaultKey) : ''))
  const showsUnassigned = context.showUnassigned && context.assignsAhead

  const sections = [...worksByRecipients].map(([key, sectionWorks]): RecipientsSection => {
    const assignedWorks = sectionWorks.filter(({ userID }) => Number(userID))
    const worksByUser = groupBy(assignedWorks, ({ userID }) => Number(userID))
    const unassignedWorks = showsUnassigned ? sectionWorks.filter(needsAssignee) : []
    return {
      key,
      users: [...worksByUser].map(([userID, userWorks]) => userEntryOf(userID, userWorks, rowBuilder, flavour)),
      unassignedWork: unassignedWorks.map(rowBuilder.rowOfWork).sort(byName),
    }
  })
  return sections.sort((a, b) => Number(b.key === defaultKey) - Number(a.key === defaultKey))
}

/** Returns the key of the users and groups who get this kind of maintenance, such as "g_3;u_4". */
function recipientsKey(work: WorkGroup, defaultKey: string): string {
  const type = Object.values(work.works)[0]?.workSetting?.settingGroup
  if (!type || hasValue(type.options.useDefaultTaskRecipients) || !type.recipients.length) return defaultKey
  // Only groups have `meta`.
  return type.recipients
    .map(({ ID, meta }) => `${meta ? 'g' : 'u'}_${ID}`)
    .sort()
    .join(';')
}

function needsAssignee({ userID, workStatus, routineType }: WorkGroup): boolean {
  const isAssigned = Boolean(Number(userID))
  if (isAssigned || isFinished(workStatus) || workStatus === 'inactive') return false
  // An inspection needs no assignee until the room is clean.
  return !(routineType === 'inspection' && workStatus === 'waiting')
}

/** Returns the rooms in which a user has work. */
function userEntryOf(userID: Id, works: WorkGroup[], { rowOfWork }: RowBuilder, flavour: Flavour): OverviewUserEntry {
  const rows = new Map<string, OverviewRoomRow>()
  for (const work of works) {
    const key = flavour === 'ppm' ? String(work.ID) : String(work.unitID)
    const shownWork = rows.get(key)?.frontendWork
    // If a user cleans and inspects the same room, show the work that comes next.
    const comesNext = !shownWork || isFinished(shownWork.workStatus) || work.routineType === 'housekeeping'
    if (comesNext) rows.set(key, rowOfWork(work))
  }
  const rooms = [...rows.values()].sort(byName)
  const remainingRooms = rooms.filter(({ frontendWork }) => {
    const { workStatus, previousWorkID } = frontendWork!
    return isActionable(workStatus, Boolean(Number(previousWorkID)))
  })
  return {
    userID,
    rooms,
    remaining: remainingRooms.length,
    current: works.find(({ workStatus }) => workStatus === 'in_progress'),
  }
}

export interface DayFilter {
  search: string
  /** Only rooms in one of these states, which the user has selected in the chart. */
  states?: RoomState[]
  /** Label of the part of the chart that the user has selected. */
  chosen?: string
  /** ID of a room type. */
  settingGroup: string
  frontOfficeStatus: string
  /** Shows only the rooms of this user. 0 stands for unassigned work. */
  userID?: Id
}

/**
 * Returns a function that tests whether a room matches the filters, or undefined if no filter is active. It uses the
 * same room states as the counts.
 */
export function roomFilter(
  filter: DayFilter,
  settingGroups: SettingGroup[],
): ((row: OverviewRoomRow) => boolean) | undefined {
  const { states, settingGroup, frontOfficeStatus, userID } = filter
  const search = foldWords(removeRoomWord(filter.search)).join(' ')
  if (!search && !states && !settingGroup && !frontOfficeStatus && userID === undefined) return undefined

  const unitsOfType = unitIDsOfType(settingGroup, settingGroups)
  return row => {
    if (search && !foldWords(row.workName).join(' ').includes(search)) return false
    if (states && !states.includes(row.state)) return false
    if (settingGroup && !unitsOfType.has(String(row.unitID))) return false
    if (frontOfficeStatus && row.workUnit.frontOfficeStatus !== frontOfficeStatus) return false
    return userID === undefined || hasWorkOf(row, userID)
  }
}

/** Returns the rooms of a room type, in all routines. */
function unitIDsOfType(typeID: string, settingGroups: SettingGroup[]): Set<string> {
  const groupsOfType = settingGroups.filter(({ superSettingGroupID }) => String(superSettingGroupID) === typeID)
  return new Set(groupsOfType.flatMap(({ workUnits }) => workUnits.map(({ ID }) => String(ID))))
}

/** Whether the user has work in the room. 0 stands for unassigned work. */
function hasWorkOf({ frontendWork, inspectionWork }: OverviewRoomRow, userID: Id): boolean {
  const works = [frontendWork, inspectionWork].filter(work => work !== undefined)
  return works.some(work => (userID === 0 ? needsAssignee(work) : String(work.userID) === String(userID)))
}
