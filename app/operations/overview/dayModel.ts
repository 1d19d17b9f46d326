import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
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
const countLeft = (rooms: OverviewRoomRow[]) => rooms.reduce((left, { state }) => left + Number(needsWork(state)), 0)

const isOn = (value: unknown) => Boolean(value) && value !== 'false' && value !== '0'

/** Returns the key of the users and groups who get this kind of maintenance. */
function recipientsKey(work: WorkGroup, defaultKey: string): string {
  const type = Object.values(work.works)[0]?.workSetting?.settingGroup
  if (!type || isOn(type.options.useDefaultTaskRecipients) || !type.recipients.length) return defaultKey
  return type.recipients
    .map(({ ID, meta }) => `${meta ? 'g' : 'u'}_${ID}`)
    .sort()
    .join(';')
}

const needsAssignee = ({ userID, workStatus, routineType }: WorkGroup) =>
  !Number(userID) &&
  !isFinished(workStatus) &&
  workStatus !== 'inactive' &&
  // An inspection needs no assignee until the room is clean.
  !(routineType === 'inspection' && workStatus === 'waiting')

/** Builds the overview of a day: rooms, users and counts. The timeline comes from `timelineOf`. */
export function buildDay(
  answers: Pick<DayAnswers, 'workSections' | 'workList' | 'workUnits'>,
  context: DayContext,
): OverviewDay {
  const { flavour, nameOf, settings } = context
  const shownRoutines = new Set(context.routineIDs.map(String))
  const works = answers.workList.filter(({ routineID }) => shownRoutines.has(String(routineID)))
  const isGeneric = !works.some(({ routineType }) => routineType === 'housekeeping' || routineType === 'inspection')

  const names = new Map<Id, string>()
  const nameOnce = (unit: WorkUnit) => {
    let name = names.get(unit.ID)
    if (name === undefined) names.set(unit.ID, (name = nameOf(unit)))
    return name
  }
  const units = new Map(answers.workUnits.map(unit => [String(unit.ID), unit]))
  const rowOf = (workUnit: WorkUnit, key: string): OverviewRoomRow => ({
    key,
    openRepairs: units.get(String(workUnit.ID))?.openRepairs,
    unitID: workUnit.ID,
    workName: nameOnce(workUnit),
    workUnit,
    state: 'dirty',
  })
  const rowOfWork = (work: WorkGroup): OverviewRoomRow => ({
    ...rowOf(work.workUnit, String(work.ID)),
    frontendWork: work,
    state: stateOfWork(work, context),
  })

  /**
   * Returns one row for each room, with its cleaning, its inspection and other work. For maintenance, one for each work
   * item.
   *
   * The first rule that applies determines the state of a room:
   *
   * 1. Today and on future days, a room that is closed now is "out of order" or "out of service", whatever work it has.
   * 2. On past days, inactive work means that the room was closed then. If it is still closed, the current reason is
   *    shown, otherwise "out of service".
   * 3. Work decides: the cleaning, if there is none the inspection, and without both any other work.
   * 4. Without work, it is the current status of the room, such as "clean".
   *
   * Rooms without work are left out if their current status says nothing about the day:
   *
   * - on past days, unless they are closed now: most of them were closed then, too
   * - on future days that aren't planned yet, which have no work at all
   * - if all work belongs to other routines than cleaning and inspection, such as an evening service
   */
  function roomRows(): OverviewRoomRow[] {
    if (flavour === 'ppm') return works.map(rowOfWork)
    const rows = new Map<string, OverviewRoomRow>()
    for (const work of works) {
      const key = String(work.unitID)
      const row = rows.get(key) ?? rowOf(work.workUnit, key)
      rows.set(key, row)
      if (work.routineType === 'housekeeping') row.housekeepingWork = work
      else if (work.routineType === 'inspection') row.inspectionWork = work
      else row.frontendWork = work
    }
    const showsIdle = !isGeneric || (!works.length && !context.ahead)
    for (const unit of showsIdle ? answers.workUnits : []) {
      if (context.ahead < 0 && !closedReason(unit)) continue
      if (unit.type === 'asset' || unit.activationStatus === 'deactivated' || rows.has(String(unit.ID))) continue
      if (unit.roomType === 'commonArea' && !isOn(settings.enableCommonAreas)) continue
      rows.set(String(unit.ID), rowOf(unit, String(unit.ID)))
    }
    for (const row of rows.values()) {
      row.frontendWork = row.housekeepingWork ?? row.inspectionWork ?? row.frontendWork
      const work = row.frontendWork
      const isIdle = !work || work.workStatus === 'inactive' || (context.ahead >= 0 && closedReason(row.workUnit))
      row.state = isIdle ? stateOfUnit(row.workUnit, context) : stateOfWork(work, context)
      // Inactive work on a past day means that the room was closed then, even if it is open again.
      if (work?.workStatus === 'inactive' && context.ahead < 0 && !closedReason(row.workUnit))
        row.state = 'outOfService'
    }
    return [...rows.values()]
  }
  const rooms = roomRows().sort(byName)

  const bySection = groupBy(rooms, ({ workUnit }) => String(workUnit.sectionID || ''))
  const sections = [...answers.workSections, { ID: '', name: '' }].flatMap(({ ID, name }): RoomGroup[] => {
    const own = bySection.get(String(ID))
    return own ? [{ key: String(ID), name, rooms: own, remaining: countLeft(own) }] : []
  })

  const tasks = new Map<string, TaskGroup>()
  if (flavour === 'ppm') {
    for (const row of rooms) {
      for (const { ID, name, taskFor } of row.frontendWork!.tasks ?? []) {
        const task = tasks.get(String(ID)) ?? { key: String(ID), name, taskFor, rooms: [], remaining: 0 }
        tasks.set(task.key, task)
        task.rooms.push(row)
        task.remaining += Number(needsWork(row.state))
      }
    }
  }
  const kinds: WorkTask['taskFor'][] = ['guestRooms', 'commonAreas', 'assets']

  function entryOf(userID: Id, own: WorkGroup[]): OverviewUserEntry {
    const rows = new Map<string, OverviewRoomRow>()
    for (const work of own) {
      const key = flavour === 'ppm' ? String(work.ID) : String(work.unitID)
      const other = rows.get(key)?.frontendWork
      // If a user cleans and inspects the same room, show the work that comes next.
      if (!other || isFinished(other.workStatus) || work.routineType === 'housekeeping') rows.set(key, rowOfWork(work))
    }
    const all = [...rows.values()].sort(byName)
    return {
      userID,
      rooms: all,
      remaining: all.filter(({ frontendWork: work }) =>
        isActionable(work!.workStatus, Boolean(Number(work!.previousWorkID))),
      ).length,
      current: own.find(({ workStatus }) => workStatus === 'in_progress'),
    }
  }
  const defaultKey = [...(settings.defaultTaskRecipients ?? [])].sort().join(';')
  const isGrouped = flavour === 'ppm' && isOn(settings.preAssignment)
  const byRecipients = groupBy(works, work => (isGrouped ? recipientsKey(work, defaultKey) : ''))
  const people = [...byRecipients]
    .sort(([a], [b]) => Number(b === defaultKey) - Number(a === defaultKey))
    .map(([key, own]): RecipientsSection => ({
      key,
      users: [...groupBy(own, ({ userID }) => Number(userID))].flatMap(([userID, userWorks]) =>
        userID ? entryOf(userID, userWorks) : [],
      ),
      unassignedWork:
        context.showUnassigned && context.assignsAhead ? own.filter(needsAssignee).map(rowOfWork).sort(byName) : [],
    }))

  return {
    rooms,
    sections,
    tasks: [...tasks.values()].sort((a, b) => kinds.indexOf(a.taskFor) - kinds.indexOf(b.taskFor)),
    stats: countStates(rooms),
    remaining: countLeft(rooms),
    people,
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
  const isWanted = (work: WorkGroup) => (userID === 0 ? needsAssignee(work) : String(work.userID) === String(userID))
  const units = new Set(
    settingGroups
      .filter(({ superSettingGroupID }) => String(superSettingGroupID) === settingGroup)
      .flatMap(({ workUnits }) => workUnits.map(({ ID }) => String(ID))),
  )
  return row =>
    (!search || foldWords(row.workName).join(' ').includes(search)) &&
    (!states || states.includes(row.state)) &&
    (!settingGroup || units.has(String(row.unitID))) &&
    (!frontOfficeStatus || row.workUnit.frontOfficeStatus === frontOfficeStatus) &&
    (userID === undefined || [row.frontendWork, row.inspectionWork].some(work => work && isWanted(work)))
}
