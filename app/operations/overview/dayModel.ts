import { lang } from '@/i18n/lang.ts'
import type { Id } from '@api/common.ts'
import { groupBy } from '@api/groupBy.ts'
import type { DayStatusChange, WorkGroup, WorkTask, WorkTimeEntry } from '@api/operations/works/records.ts'
import { closedState } from '@api/roomStates.ts'
import type { Flavour, WorkSection, WorkUnit } from '@api/operations/works/rooms.ts'
import type { BasicSettings, SettingGroup } from '@api/operations/works/settings.ts'
import { isFinished, isToGo as isWorkToGo } from '@api/operations/works/steps.ts'
import { foldWords, withoutRoom } from '@api/texts/words.ts'
import {
  countStates,
  isToGo,
  stateOfUnit,
  stateOfWork,
  type HousekeepingStatusCounts,
  type RoomState,
} from './states/statusCounts.ts'

/** What the server tells of a day, in six answers. */
export interface DayAnswers {
  workSections: WorkSection[]
  workList: WorkGroup[]
  workUnits: WorkUnit[]
  settingGroups: SettingGroup[]
  workStatusChanges: DayStatusChange[]
  /** By person. */
  workTimes: Record<string, WorkTimeEntry[]>
}

export interface DayContext {
  flavour: Flavour
  /** The routines that are shown together. */
  routineIDs: Id[]
  inspects: boolean
  /** Whether works are given to people beforehand. */
  allots: boolean
  showUnassigned: boolean
  /** So many days from today: how a room is now says nothing of a day that is over, or not planned yet. */
  ahead: number
  settings: Pick<BasicSettings, 'preAssignment' | 'defaultTaskRecipients' | 'enableCommonAreas'>
  nameOf(unit: WorkUnit): string
}

/** A room with what is done in it, or a machine with one thing that is done there. */
export interface OverviewRoomRow {
  key: string
  unitID: Id
  workName: string
  workUnit: WorkUnit
  housekeepingWork?: WorkGroup
  inspectionWork?: WorkGroup
  /** That speaks for the room: its cleaning, else its inspection, else another. */
  frontendWork?: WorkGroup
  state: RoomState
  /** How many repairs wait there. */
  openRepairs?: number
}

export interface OverviewUserEntry {
  userID: Id
  rooms: OverviewRoomRow[]
  left: number
  /** What she is at. */
  current?: WorkGroup
}

export interface RoomGroup {
  key: string
  name: string
  rooms: OverviewRoomRow[]
  left: number
}

export interface TaskGroup extends RoomGroup {
  taskFor: WorkTask['taskFor']
}

/** People who get maintenance together, with what they have and what is still free among them. */
export interface RecipientsSection {
  /** "u_" or "g_" and an id, with ";" between them; empty where nobody is sorted out. */
  key: string
  users: OverviewUserEntry[]
  unassignedWork: OverviewRoomRow[]
}

export interface OverviewDay {
  rooms: OverviewRoomRow[]
  sections: RoomGroup[]
  tasks: TaskGroup[]
  stats: HousekeepingStatusCounts
  left: number
  people: RecipientsSection[]
}

const byName = (a: { workName: string }, b: { workName: string }) => lang.compare(a.workName, b.workName)
const leftIn = (rooms: OverviewRoomRow[]) => rooms.reduce((left, { state }) => left + Number(isToGo(state)), 0)

const isOn = (value: unknown) => Boolean(value) && value !== 'false' && value !== '0'

/** Which people and groups get a kind of maintenance. */
function recipientsKey(work: WorkGroup, usual: string): string {
  const type = Object.values(work.works)[0]?.workSetting?.settingGroup
  if (!type || isOn(type.options.useDefaultTaskRecipients) || !type.recipients.length) return usual
  return type.recipients
    .map(({ ID, meta }) => `${meta ? 'g' : 'u'}_${ID}`)
    .sort()
    .join(';')
}

/** Somebody is needed for it. */
const isFree = ({ userID, workStatus, routineType }: WorkGroup) =>
  !Number(userID) &&
  !isFinished(workStatus) &&
  workStatus !== 'inactive' &&
  // Nobody is needed before the room is clean.
  !(routineType === 'inspection' && workStatus === 'waiting')

/** The day as its supervisor sees it: rooms, people and counts. What people did is told by `timelineOf`. */
export function buildDay(
  answers: Pick<DayAnswers, 'workSections' | 'workList' | 'workUnits'>,
  context: DayContext,
): OverviewDay {
  const { flavour, nameOf, settings } = context
  const shown = new Set(context.routineIDs.map(String))
  const works = answers.workList.filter(({ routineID }) => shown.has(String(routineID)))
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
      // What is closed now mostly was so then.
      if (context.ahead < 0 && !closedState(unit)) continue
      if (unit.type === 'asset' || unit.activationStatus === 'deactivated' || rows.has(String(unit.ID))) continue
      if (unit.roomType === 'commonArea' && !isOn(settings.enableCommonAreas)) continue
      rows.set(String(unit.ID), rowOf(unit, String(unit.ID)))
    }
    for (const row of rows.values()) {
      row.frontendWork = row.housekeepingWork ?? row.inspectionWork ?? row.frontendWork
      const work = row.frontendWork
      const isIdle = !work || work.workStatus === 'inactive' || (context.ahead >= 0 && closedState(row.workUnit))
      row.state = isIdle ? stateOfUnit(row.workUnit, context) : stateOfWork(work, context)
      // Only a closed room has such work.
      if (work?.workStatus === 'inactive' && context.ahead < 0 && !closedState(row.workUnit)) row.state = 'outOfService'
    }
    return [...rows.values()]
  }
  const rooms = roomRows().sort(byName)

  const bySection = groupBy(rooms, ({ workUnit }) => String(workUnit.sectionID || ''))
  const sections = [...answers.workSections, { ID: '', name: '' }].flatMap(({ ID, name }): RoomGroup[] => {
    const own = bySection.get(String(ID))
    return own ? [{ key: String(ID), name, rooms: own, left: leftIn(own) }] : []
  })

  const tasks = new Map<string, TaskGroup>()
  if (flavour === 'ppm') {
    for (const row of rooms) {
      for (const { ID, name, taskFor } of row.frontendWork!.tasks ?? []) {
        const task = tasks.get(String(ID)) ?? { key: String(ID), name, taskFor, rooms: [], left: 0 }
        tasks.set(task.key, task)
        task.rooms.push(row)
        task.left += Number(isToGo(row.state))
      }
    }
  }
  const kinds: WorkTask['taskFor'][] = ['guestRooms', 'commonAreas', 'assets']

  function entryOf(userID: Id, own: WorkGroup[]): OverviewUserEntry {
    const rows = new Map<string, OverviewRoomRow>()
    for (const work of own) {
      const key = flavour === 'ppm' ? String(work.ID) : String(work.unitID)
      const other = rows.get(key)?.frontendWork
      // Who cleans and inspects a room sees there what comes next.
      if (!other || isFinished(other.workStatus) || work.routineType === 'housekeeping') rows.set(key, rowOfWork(work))
    }
    const all = [...rows.values()].sort(byName)
    return {
      userID,
      rooms: all,
      left: all.filter(({ frontendWork: work }) => isWorkToGo(work!.workStatus, Boolean(Number(work!.previousWorkID))))
        .length,
      current: own.find(({ workStatus }) => workStatus === 'in_progress'),
    }
  }
  const usual = [...(settings.defaultTaskRecipients ?? [])].sort().join(';')
  const isSorted = flavour === 'ppm' && isOn(settings.preAssignment)
  const byRecipients = groupBy(works, work => (isSorted ? recipientsKey(work, usual) : ''))
  const people = [...byRecipients]
    .sort(([a], [b]) => Number(b === usual) - Number(a === usual))
    .map(([key, own]): RecipientsSection => ({
      key,
      users: [...groupBy(own, ({ userID }) => Number(userID))].flatMap(([userID, hers]) =>
        userID ? entryOf(userID, hers) : [],
      ),
      unassignedWork: context.showUnassigned && context.allots ? own.filter(isFree).map(rowOfWork).sort(byName) : [],
    }))

  return {
    rooms,
    sections,
    tasks: [...tasks.values()].sort((a, b) => kinds.indexOf(a.taskFor) - kinds.indexOf(b.taskFor)),
    stats: countStates(rooms),
    left: leftIn(rooms),
    people,
  }
}

export interface DayFilter {
  search: string
  /** The part of the chart that was tapped. */
  states?: RoomState[]
  /** What that part is called. */
  chosen?: string
  /** The number of a room type. */
  settingGroup: string
  frontOfficeStatus: string
  /** Whose rooms; 0 for those that nobody has. */
  userID?: Id
}

/** What the filters leave. Rooms are tested by the same state that they are counted by. */
export function filterOf(
  filter: DayFilter,
  settingGroups: SettingGroup[],
): ((row: OverviewRoomRow) => boolean) | undefined {
  const { states, settingGroup, frontOfficeStatus, userID } = filter
  const search = foldWords(withoutRoom(filter.search)).join(' ')
  if (!search && !states && !settingGroup && !frontOfficeStatus && userID === undefined) return undefined
  const isWanted = (work: WorkGroup) => (userID === 0 ? isFree(work) : String(work.userID) === String(userID))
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
